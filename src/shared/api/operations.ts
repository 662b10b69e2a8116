/**
 * Helpers for the operation table. A group is an interface of asynchronous operations, and a list of
 * their names that must be complete: a name missing from the list or unknown to the interface does not
 * compile.
 */

// biome-ignore lint/suspicious/noExplicitAny: any argument list fits an operation
type Operation = (...args: any[]) => Promise<unknown>;
type Group<T> = { [K in keyof T]: Operation };

type Listed<Names extends readonly PropertyKey[]> = Names[number];

export function operations<T extends Group<T>>() {
  return <const Names extends readonly (keyof T & string)[]>(
    ...names: [Exclude<keyof T, Listed<Names>>] extends [never] ? Names : never
  ): readonly (keyof T & string)[] => names;
}

/** A group as the core serves it: the same operations, answering directly or later. */
export type Served<T> = {
  [K in keyof T]: T[K] extends (...args: infer A) => Promise<infer R>
    ? (...args: A) => R | Promise<R>
    : never;
};
