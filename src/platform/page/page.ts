import { captureThroughCore } from './capture';
import { Crossing } from './crossing';
import { mapPrivateAddresses } from './twins';

const bridge = new Crossing('page', {
  define(name: string, api: object) {
    Object.defineProperty(globalThis, name, { value: api, enumerable: true });
  },
});

window.open = (url) => {
  if (url) bridge.other('open', new URL(url, document.baseURI).href);
  return null;
};

captureThroughCore(bridge);
mapPrivateAddresses();
