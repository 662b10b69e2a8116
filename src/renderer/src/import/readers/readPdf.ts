import { DocumentError, type ImportedDocument, type ImportedImage } from '@shared/docimport/document';
import { layoutBlocks } from '@shared/docimport/pdf/layout';
import { screenshotsAmong } from '@shared/docimport/pdf/pictures';
import { ADDRESSES, showsAddress } from '@shared/docimport/word/leftOut';
import type { Rect } from '@shared/geometry';
import { plural } from '@shared/plural';
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { openPdf } from '@/designer/openPdf';
import { readPage } from './pdfPage';
import { cutOut } from './pictures';
import { inTurn, type OnProgress } from './progress';

const MAX_PAGES = 200;
const MAX_SCALE = 3;
const MAX_WIDTH = 2400;

/** The engine names only what it missed: "No password given". */
function explained(error: unknown): never {
  if (!(error instanceof Error) || error.name !== 'PasswordException') throw error;
  const message =
    'This PDF is locked. Open it with its password, print it to a new PDF, and import that one.';
  throw new DocumentError(message, { cause: error });
}

async function titleOf(pdf: PDFDocumentProxy): Promise<string> {
  const metadata = await pdf.getMetadata().catch(() => null);
  const title = (metadata?.info as { Title?: unknown } | undefined)?.Title;
  return typeof title === 'string' ? title.trim() : '';
}

/** Cut from the rendered page, so that they keep the arrows and boxes drawn over them. */
async function cutPictures(page: PDFPageProxy, places: Rect[]): Promise<ImportedImage[]> {
  const scale = Math.min(MAX_SCALE, MAX_WIDTH / page.getViewport({ scale: 1 }).width);
  const viewport = page.getViewport({ scale });
  const canvas = document.createElement('canvas');
  canvas.width = Math.ceil(viewport.width);
  canvas.height = Math.ceil(viewport.height);
  try {
    await page.render({ canvas, viewport }).promise;
    const images: ImportedImage[] = [];
    for (const { x, y, width, height } of places)
      images.push(
        await cutOut(canvas, { x: x * scale, y: y * scale, width: width * scale, height: height * scale }),
      );
    return images;
  } finally {
    canvas.width = 0;
  }
}

export async function readPdf(
  bytes: Uint8Array,
  onProgress: OnProgress,
  signal?: AbortSignal,
): Promise<ImportedDocument> {
  const each = inTurn(onProgress, signal);
  const task = await openPdf(bytes);
  try {
    const pdf = await task.promise.catch(explained);
    const withPage = async <T>(number: number, work: (page: PDFPageProxy) => Promise<T>) => {
      const page = await pdf.getPage(number);
      // Otherwise the decoded pictures of all pages pile up.
      return work(page).finally(() => page.cleanup());
    };
    const layers = await pdf.getOptionalContentConfig();
    const numbers = Array.from({ length: Math.min(pdf.numPages, MAX_PAGES) }, (_, index) => index + 1);
    const pages = await each('Reading pages', numbers, (number) =>
      withPage(number, (page) => readPage(page, layers)),
    );
    const screenshots = screenshotsAmong(pages.flatMap((page) => page.pictures));
    const pictures = screenshots.filter(({ digest }) => digest !== null);
    const unreadable = screenshots.length - pictures.length;
    const runs = pages.flatMap((page) => page.runs);
    // An address may go on in the next line.
    const text = runs.map((run) => run.text.trim()).join('');
    const leftOut = [
      pdf.numPages > MAX_PAGES && `Only the first ${MAX_PAGES} of ${pdf.numPages} pages were read.`,
      unreadable > 0 && `${plural(unreadable, 'picture')} couldn’t be read.`,
      pages.some(({ links }) => links.some((link) => !showsAddress(text, link))) && `Left out: ${ADDRESSES}.`,
    ];
    const illustrated = [...new Set(pictures.map(({ page }) => page))];
    const images = await each('Cutting out pictures', illustrated, (number) => {
      const places = pictures.filter(({ page }) => page === number);
      return withPage(number, (page) => cutPictures(page, places));
    });
    const placed = pictures.map((picture, image) => ({ ...picture, image }));
    return {
      title: await titleOf(pdf),
      blocks: layoutBlocks(runs, placed),
      images: images.flat(),
      leftOut: leftOut.filter(Boolean).join(' '),
    };
  } finally {
    await task.destroy();
  }
}
