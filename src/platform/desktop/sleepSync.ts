const still = new Int32Array(new SharedArrayBuffer(4));

/** Stops the whole thread: only for moments in which nothing else may run. */
export function sleepSync(ms: number): void {
  Atomics.wait(still, 0, 0, ms);
}
