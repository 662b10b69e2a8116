/** Lets pieces of work that must not overlap run one after another, in the order they were asked for. */
export class Turns<Key = string> {
  #last = new Map<Key, Promise<unknown>>();

  /** Waits only for work under the same key, whether that succeeds or not. */
  run<T>(key: Key, work: () => T | Promise<T>): Promise<T> {
    const before = this.#last.get(key) ?? Promise.resolve();
    const result = before.then(work);
    const over = result
      .catch(() => {})
      .then(() => {
        if (this.#last.get(key) === over) this.#last.delete(key);
      });
    this.#last.set(key, over);
    return result;
  }
}
