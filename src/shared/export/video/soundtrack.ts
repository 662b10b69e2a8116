export const SAMPLE_RATE = 48_000;

/** A mono track that is silent between its clips. Positions are in samples. */
export interface Soundtrack {
  length: number;
  clips: { at: number; samples: Float32Array }[];
}

/** Up to `size` samples from `first` on, so that the whole track is never held in memory. */
export function soundBlock({ length, clips }: Soundtrack, first: number, size: number): Float32Array {
  const block = new Float32Array(Math.min(size, length - first));
  for (const { at, samples } of clips) {
    const from = Math.max(0, first - at);
    const to = Math.min(samples.length, first + block.length - at);
    if (from < to) block.set(samples.subarray(from, to), at + from - first);
  }
  return block;
}
