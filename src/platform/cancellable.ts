import type { CancellableEvent } from './types';

export function cancellable<Extra extends object>(extra?: Extra): CancellableEvent & Extra {
  let prevented = false;
  return Object.defineProperties({ ...extra } as CancellableEvent & Extra, {
    defaultPrevented: { get: () => prevented },
    preventDefault: {
      value: () => {
        prevented = true;
      },
    },
  });
}
