import type { PDFDocumentLoadingTask, PDFWorker } from 'pdfjs-dist';

let sharedWorker: PDFWorker | null = null;

/** Starts reading a PDF. One worker serves every reader of the window. */
export async function openPdf(pdf: Uint8Array): Promise<PDFDocumentLoadingTask> {
  const { getDocument, PDFWorker } = await import('pdfjs-dist');
  sharedWorker ??= PDFWorker.create({
    port: new Worker(new URL('pdfjs-dist/build/pdf.worker.min.mjs', import.meta.url), { type: 'module' }),
  });
  // The worker takes the bytes away.
  return getDocument({ data: pdf.slice(), worker: sharedWorker });
}
