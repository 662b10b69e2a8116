import { bridgeHost } from './bridgeHost';
import { Crossing } from './crossing';
import { guardPage } from './guards';

const page = new Crossing('bridge');

Object.assign(globalThis, {
  bridgeHost: {
    ...bridgeHost,
    expose: (name, api) => void page.callEntrance(name, api),
  } satisfies BridgeHost,
});

guardPage();
