import { askForCapture, bridgeHost, fetched, tell } from './bridgeHost';
import { Crossing } from './crossing';
import { dragWindow } from './dragRegions';
import { guardPage } from './guards';
import { guardUnload } from './unload';

const page = new Crossing('bridge', {
  open: (url: string) => tell({ kind: 'open', url }),
  askForCapture,
  fetched,
  captured: () => tell({ kind: 'captured' }),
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
