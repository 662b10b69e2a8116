import type { PDFDocumentLoadingTask, PDFWorker } from 'pdfjs-dist';

let sharedWorker: PDFWorker | null = null;

/** Starts reading a PDF. One worker serves every reader of the window. */
export async function openPdf(pdf: Uint8Array): Promise<PDFDocumentLoadingTask> {
  const [{ getDocument, PDFWorker }, factories] = await Promise.all([
    import('pdfjs-dist'),
    import('./pdfData'),
  ]);
  sharedWorker ??= PDFWorker.create({
    port: new Worker(new URL('pdfjs-dist/build/pdf.worker.min.mjs', import.meta.url), { type: 'module' }),
  });
  // The worker takes the bytes away.
  return getDocument({ ...factories, data: pdf.slice(), worker: sharedWorker });
}
