import { askForCapture, bridgeHost, fetched, tell } from './bridgeHost';
import { captureForPage } from './capture';
import { Crossing } from './crossing';
import { dragWindow } from './dragRegions';
import { guardPage } from './guards';
import { guardUnload } from './unload';

const page = new Crossing('bridge', {
  open: (url: string) => tell({ kind: 'open', url }),
  capture: (options: DisplayMediaStreamOptions, delivery: string) =>
    captureForPage(options, delivery, { ask: askForCapture, captured: () => tell({ kind: 'captured' }) }),
  fetched,
  captureEnded: () => tell({ kind: 'captureEnded' }),
});

Object.assign(globalThis, {
  bridgeHost: {
    ...bridgeHost,
    expose: (name, api) => void page.other('define', name, api),
  } satisfies BridgeHost,
});

guardPage();
dragWindow();
guardUnload();
