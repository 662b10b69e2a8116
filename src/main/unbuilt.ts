import { PlainError } from './errors';

const NOT_BUILT = 'This part of Dovra isn’t built yet.';

function notBuilt(): never {
  throw new PlainError(NOT_BUILT);
}

/** Answers with the given members; every other operation fails. */
export function unbuilt<T extends object>(members: Partial<NoInfer<T>> = {}): T {
  return new Proxy(members as T, {
    get: (target, name) => (name in target ? Reflect.get(target, name) : notBuilt),
  });
}

/** A class whose instances answer like that. */
export function unbuiltClass<T extends object, Uses extends unknown[]>(members: Partial<NoInfer<T>> = {}) {
  const handler = { construct: () => unbuilt(members) };
  return new Proxy(class {}, handler) as unknown as new (
    ...uses: Uses
  ) => T;
}
