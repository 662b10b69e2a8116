import { createRequire } from 'node:module';
import type Package from 'dbus-next';

const load = (): typeof Package => createRequire(import.meta.url)('dbus-next');

/** The package, loaded at its first use: it is large, and no window needs it to show. */
export const dbus = {
  get Message() {
    return load().Message;
  },
  get Variant() {
    return load().Variant;
  },
  get interface() {
    return load().interface;
  },
  get sessionBus() {
    return load().sessionBus;
  },
};
