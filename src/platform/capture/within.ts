/** Other programs may hang: after this time `otherwise` counts as their answer. */
export function within<T, U>(ms: number, answer: Promise<T>, otherwise: U): Promise<T | U> {
  return new Promise((resolve, reject) => {
    const limit = setTimeout(resolve, ms, otherwise).unref();
    void answer.then(resolve, reject).finally(() => clearTimeout(limit));
  });
}
