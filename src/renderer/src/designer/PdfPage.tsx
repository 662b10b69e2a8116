import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect, useRef, useState } from 'react';
import { errorMessage } from '@/lib/errorMessage';

/** A canvas takes four bytes a pixel: finer ones than this cost more than they show. */
const FINEST = 2;
/** How far beyond the view pages are drawn already. */
const AHEAD = '100% 0px';

export interface PageFailure {
  document: PDFDocumentProxy;
  width: number;
  message: string;
}

interface PdfPageProps {
  document: PDFDocumentProxy;
  number: number;
  count: number;
  /** In CSS pixels. */
  width: number;
  height: number;
  onFailure(failure: PageFailure): void;
}

/** One page, drawn only while it is near the view: all pages of a long guide would fill the memory. */
export function PdfPage({ document, number, count, width, height, onFailure }: PdfPageProps) {
  const box = useRef<HTMLDivElement>(null);
  const [near, setNear] = useState(false);

  useEffect(() => {
    const element = box.current as HTMLDivElement;
    const observer = new IntersectionObserver(([entry]) => setNear(!!entry?.isIntersecting), {
      root: element.closest('.pdf-preview'),
      rootMargin: AHEAD,
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  useEffect(() => {
    const element = box.current as HTMLDivElement;
    if (!near) {
      element.replaceChildren();
      return;
    }
    let current = true;
    const drawing = drawPage(document, number, width);
    drawing.canvas
      // What was drawn before stays until now.
      .then((canvas) => current && element.replaceChildren(canvas))
      .catch((error) => current && onFailure({ document, width, message: errorMessage(error) }));
    return () => {
      current = false;
      drawing.cancel();
    };
  }, [near, document, number, width, onFailure]);

  return (
    <div
      ref={box}
      role="img"
      aria-label={`Page ${number} of ${count}`}
      className="pdf-page"
      style={{ width, height }}
    />
  );
}

function drawPage(document: PDFDocumentProxy, number: number, width: number) {
  let cancel = () => {};
  let cancelled = false;
  const draw = async () => {
    const page = await document.getPage(number);
    const scale = (width / page.getViewport({ scale: 1 }).width) * Math.min(FINEST, devicePixelRatio || 1);
    const viewport = page.getViewport({ scale });
    const canvas = window.document.createElement('canvas');
    canvas.width = Math.round(viewport.width);
    canvas.height = Math.round(viewport.height);
    if (cancelled) throw new Error('Cancelled');
    const task = page.render({ canvas, viewport, background: '#ffffff' });
    cancel = () => task.cancel();
    try {
      await task.promise;
    } finally {
      // The decoded pictures of every page seen would pile up.
      page.cleanup();
    }
    return canvas;
  };
  return {
    canvas: draw(),
    cancel() {
      cancelled = true;
      cancel();
    },
  };
}
