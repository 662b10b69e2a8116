import { askForCapture, bridgeHost, fetched, tell } from './bridgeHost';
import { captureForPage } from './capture';
import { Crossing } from './crossing';
import { dragWindow } from './dragRegions';
import { guardPage } from './guards';
import { guardUnload } from './unload';

const captureEnded = () => tell({ kind: 'captureEnded' });

const page = new Crossing('bridge', {
  open: (url: string) => tell({ kind: 'open', url }),
  capture: (options: DisplayMediaStreamOptions, delivery: string) =>
    captureForPage(options, delivery, {
      ask: askForCapture,
      captured: () => tell({ kind: 'captured' }),
      captureEnded,
    }),
  fetched,
  captureEnded,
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
