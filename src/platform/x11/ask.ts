/** A request of an extension that has an answer, by its name in the `x11` package. */
// biome-ignore lint/suspicious/noExplicitAny: the extensions of the `x11` package have no types
export function askExtension<T>(extension: any, name: string, ...args: unknown[]): Promise<T> {
  return new Promise((resolve, reject) => {
    extension[name](...args, (error: Error | null, value: T) => {
      if (error) reject(error);
      else resolve(value);
      return true;
    });
  });
}
