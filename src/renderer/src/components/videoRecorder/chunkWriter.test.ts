import { expect, test, vi } from 'vitest';
import { ChunkWriter } from './chunkWriter';

const MB = 1 << 20;

test.each([
  { name: 'in slices', chunks: [9, 0, 2], failAt: -1, written: [4, 4, 1, 2], error: /^$/ },
  { name: 'not behind a failed write', chunks: [1, 2, 3], failAt: 2, written: [1], error: /disk is full/ },
  { name: 'only while the disk keeps up', chunks: [3, 30, 1], failAt: -1, written: [3], error: /keep up/ },
])('data is written $name', async ({ chunks, failAt, written, error }) => {
  const sizes: number[] = [];
  const stop = vi.fn();
  const writer = new ChunkWriter(async ({ length }) => {
    if (length === failAt * MB) throw new Error('Your disk is full.');
    sizes.push(length / MB);
  }, stop);
  for (const size of chunks) writer.write(new Blob([new Uint8Array(size * MB)]));
  await writer.drained();
  expect(sizes).toEqual(written);
  expect(writer.writeError).toMatch(error);
  expect(stop).toHaveBeenCalledTimes(writer.writeError ? 1 : 0);
});
