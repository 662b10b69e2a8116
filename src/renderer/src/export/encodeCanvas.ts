import type { EncodeRequest } from './encodeWorker';
import { Pool } from './pool';

const workers = new Pool(
  () => new Worker(new URL('./encodeWorker.ts', import.meta.url), { type: 'module' }),
  (worker) => worker.terminate(),
);

/** Uses a worker: `toBlob` compresses on the page's thread, one picture at a time. */
export async function encodeCanvas(
  canvas: HTMLCanvasElement,
  type: string,
  quality: number,
): Promise<Uint8Array> {
  const picture = await createImageBitmap(canvas);
  return workers.use(async (worker) => {
    const bytes = await new Promise<Uint8Array | null>((resolve) => {
      worker.onmessage = ({ data }) => resolve(data);
      worker.onerror = () => resolve(null);
      worker.postMessage({ picture, type, quality } satisfies EncodeRequest, [picture]);
    });
    if (!bytes) throw new Error('Could not encode image');
    return bytes;
  });
}

/** Frees its pixels without waiting for the garbage collector. */
export function emptyCanvas(canvas: HTMLCanvasElement): void {
  canvas.width = 0;
}
