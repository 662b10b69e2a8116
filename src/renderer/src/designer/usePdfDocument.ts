import type { PDFDocumentLoadingTask, PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect, useRef, useState } from 'react';
import { errorMessage } from '@/lib/errorMessage';
import { openPdf } from './openPdf';

interface OpenPdf {
  pdf: Uint8Array;
  document: PDFDocumentProxy;
  /** Height of each page as a share of its width. */
  shapes: number[];
}

/** The PDF as it can be drawn. The one before stays until the new one is ready, or for good when that fails. */
export function usePdfDocument(pdf: Uint8Array | null): { open: OpenPdf | null; failure: string | null } {
  const [open, setOpen] = useState<OpenPdf | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const shown = useRef<PDFDocumentLoadingTask>(null);

  useEffect(() => () => void shown.current?.destroy(), []);

  useEffect(() => {
    if (!pdf) return;
    let current = true;
    const reading = openPdf(pdf);
    reading
      .then(async (task) => {
        const document = await task.promise;
        const shapes = await pageShapes(document);
        if (!current) return;
        void shown.current?.destroy();
        shown.current = task;
        setOpen({ pdf, document, shapes });
        setFailure(null);
      })
      .catch((error) => {
        if (current) setFailure(errorMessage(error));
      });
    return () => {
      current = false;
      reading
        .then(async (task) => {
          if (task !== shown.current) await task.destroy();
        })
        .catch(() => {});
    };
  }, [pdf]);

  return { open, failure };
}

function pageShapes(document: PDFDocumentProxy): Promise<number[]> {
  const numbers = Array.from({ length: document.numPages }, (_, index) => index + 1);
  return Promise.all(
    numbers.map(async (number) => {
      const { width, height } = (await document.getPage(number)).getViewport({ scale: 1 });
      return height / width;
    }),
  );
}
