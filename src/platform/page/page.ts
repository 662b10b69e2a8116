import { Crossing } from './crossing';
import { mapPrivateAddresses } from './twins';

new Crossing('page', (name: string, api: object) => {
  Object.defineProperty(globalThis, name, { value: api, enumerable: true });
});

mapPrivateAddresses();
