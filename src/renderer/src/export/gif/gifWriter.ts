import { unlessCancelled } from '../cancelled';
import { callWorker } from '../video/workerCalls';
import type { GifRequest } from './gifWorker';

/** As many as a zooming step has, so that the worker stays busy while the next picture is decoded. */
const MOST_QUEUED = 5;

/** Queues frames for the worker that encodes them. Their buffers are reused: new ones cost more than drawing. */
export class GifWriter {
  private readonly worker = new Worker(new URL('./gifWorker.ts', import.meta.url), { type: 'module' });
  /** Each settles with its frame's buffer once that frame is written. */
  private readonly queue: Promise<ArrayBuffer>[] = [];

  constructor(private readonly signal?: AbortSignal) {}

  async add(canvas: OffscreenCanvas, delay: number): Promise<void> {
    const { width, height } = canvas;
    const pixels =
      this.queue.length < MOST_QUEUED
        ? new ArrayBuffer(width * height * 4)
        : await unlessCancelled(this.queue.shift()!, this.signal);
    const frame = new VideoFrame(canvas, { timestamp: 0 });
    await frame.copyTo(pixels, { format: 'RGBA' }).finally(() => frame.close());
    const written = this.send<ArrayBuffer>({ pixels, width, height, delay }, [pixels]);
    // A failure passes down the queue and is thrown where it is next awaited.
    written.catch(() => {});
    this.queue.push(written);
  }

  finish(): Promise<Uint8Array> {
    return unlessCancelled(this.send('finish'), this.signal);
  }

  close(): void {
    this.worker.terminate();
  }

  private async send<T>(request: GifRequest, transfer?: Transferable[]): Promise<T> {
    await this.queue.at(-1);
    return callWorker(this.worker, request, transfer);
  }
}
