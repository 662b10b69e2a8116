// Runs in the page: the document readers, and the barest way to the same content.
import { unzipSync } from 'fflate';
import { openPdf } from '@/designer/openPdf';
import { readPdf } from '@/import/readers/readPdf';
import { readVideo } from '@/import/readers/readVideo';
import { readWord } from '@/import/readers/readWord';
import { toTwin } from '../../src/platform/bridge/twins';

const noProgress = () => {};

/** The text of every page, and the page drawn at the reader's scale. */
async function barePdf(bytes: Uint8Array): Promise<void> {
  const task = await openPdf(bytes);
  const pdf = await task.promise;
  for (let number = 1; number <= pdf.numPages; number += 1) {
    const page = await pdf.getPage(number);
    await page.getTextContent();
    const viewport = page.getViewport({ scale: 3 });
    const canvas = document.createElement('canvas');
    canvas.width = viewport.width;
    canvas.height = viewport.height;
    await page.render({ canvas, viewport }).promise;
    // A canvas only records what it is told until its pixels are asked for.
    canvas.getContext('2d')!.getImageData(0, 0, 1, 1);
    canvas.width = 0;
    page.cleanup();
  }
  await task.destroy();
}

const readers = {
  word: readWord,
  bareWord: (bytes: Uint8Array) => void unzipSync(bytes),
  pdf: (bytes: Uint8Array) => readPdf(bytes, noProgress),
  barePdf,
  video: (bytes: Uint8Array) => readVideo(bytes, undefined, undefined, noProgress),
};

const importing = {
  async time(reader: keyof typeof readers, file: string) {
    const bytes = new Uint8Array(await (await fetch(toTwin(`vl-img://files/${file}`))).arrayBuffer());
    const start = performance.now();
    const document = await readers[reader](bytes);
    return { ms: performance.now() - start, pictures: document ? document.images.length : 0 };
  },
};

export type Importing = typeof importing;
Object.assign(globalThis, { importing });
