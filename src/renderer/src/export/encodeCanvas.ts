import type { EncodeRequest } from './encodeWorker';

/** Each worker holds a thread and its memory, so it goes when no further picture comes. */
const IDLE_MS = 5000;

/** Workers without a picture, with their expiry timers. */
const idle = new Map<Worker, ReturnType<typeof setTimeout>>();

function takeWorker(): Worker {
  const [worker] = idle.keys();
  if (!worker) return new Worker(new URL('./encodeWorker.ts', import.meta.url), { type: 'module' });
  clearTimeout(idle.get(worker));
  idle.delete(worker);
  return worker;
}

function dispose(worker: Worker): void {
  idle.delete(worker);
  worker.terminate();
}

/** Encodes and empties a canvas. Uses a worker: `toBlob` compresses on the page's thread, one picture at a time. */
export async function encodeCanvas(
  canvas: HTMLCanvasElement,
  type: string,
  quality: number,
): Promise<Uint8Array> {
  const picture = await createImageBitmap(canvas);
  // Frees its memory at once.
  canvas.width = 0;
  const worker = takeWorker();
  const bytes = await new Promise<Uint8Array | null>((resolve) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = () => resolve(null);
    worker.postMessage({ picture, type, quality } satisfies EncodeRequest, [picture]);
  });
  if (!bytes) {
    dispose(worker);
    throw new Error('Could not encode image');
  }
  idle.set(worker, setTimeout(dispose, IDLE_MS, worker));
  return bytes;
}
