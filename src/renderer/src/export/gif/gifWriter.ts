import { unlessCancelled } from '../cancelled';
import { callWorker } from '../video/workerCalls';
import type { EncodedFrame, GifFrame } from './gifWorker';

/** Enough to keep up with the page, which draws the frames. */
const WORKERS = 3;
const TRAILER = Uint8Array.of(0x3b);

/** Hands frames in turn to the workers that encode them. Their buffers are reused: new ones cost more than drawing. */
export class GifWriter {
  private readonly workers = Array.from(
    { length: WORKERS },
    () => new Worker(new URL('./gifWorker.ts', import.meta.url), { type: 'module' }),
  );
  private readonly frames: Promise<EncodedFrame>[] = [];

  constructor(private readonly signal?: AbortSignal) {}

  async add(canvas: OffscreenCanvas, delay: number): Promise<void> {
    const { width, height } = canvas;
    const index = this.frames.length;
    const workersLast = this.frames[index - WORKERS];
    const pixels = workersLast
      ? (await unlessCancelled(workersLast, this.signal)).pixels
      : new ArrayBuffer(width * height * 4);
    const frame = new VideoFrame(canvas, { timestamp: 0 });
    await frame.copyTo(pixels, { format: 'RGBA' }).finally(() => frame.close());
    const request: GifFrame = { pixels, width, height, delay, first: index === 0 };
    const encoded = callWorker<EncodedFrame>(this.workers[index % WORKERS]!, request, [pixels]);
    // A failure is thrown where the frame is next awaited.
    encoded.catch(() => {});
    this.frames.push(encoded);
  }

  async finish(): Promise<Uint8Array> {
    const frames = await unlessCancelled(Promise.all(this.frames), this.signal);
    const file = new Blob([...frames.map(({ bytes }) => bytes), TRAILER]);
    return new Uint8Array(await file.arrayBuffer());
  }

  close(): void {
    for (const worker of this.workers) worker.terminate();
  }
}
