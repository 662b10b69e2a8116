import { useLayoutEffect, useRef, useState } from 'react';
import { NumberInput } from '@/components/ui/NumberInput';
import { Select } from '@/components/ui/Select';
import { UpdatingBadge } from '@/components/ui/UpdatingBadge';
import { type PageFailure, PdfPage } from './PdfPage';
import { usePdfDocument } from './usePdfDocument';
import './pdfPreview.css';

const ZOOMS: [number, string][] = [
  [1, 'Fit width'],
  [1.25, '125%'],
  [1.5, '150%'],
  [2, '200%'],
];
const MARGINS = 48;

interface PdfPreviewProps {
  /** Null until there is one. */
  pdf: Uint8Array | null;
  /** A newer one is being made. */
  loading: boolean;
  /** Why it could not be made. */
  error: string | null;
  label?: string;
}

/** A PDF as a column of pages. */
export function PdfPreview({ pdf, loading, error, label = 'Document preview' }: PdfPreviewProps) {
  const { open, failure } = usePdfDocument(pdf);
  const [zoom, setZoom] = useState(1);
  const [page, setPage] = useState(1);
  const [room, setRoom] = useState(0);
  const [pageFailure, setPageFailure] = useState<PageFailure | null>(null);
  const host = useRef<HTMLElement>(null);
  const pages = useRef<HTMLDivElement>(null);
  const count = open?.shapes.length ?? 0;
  const width = Math.max(100, Math.min(820, room - MARGINS) * zoom);
  const reading = pdf !== null && pdf !== open?.pdf && !failure;
  // A page's failure counts only for the document and width that it was drawn with.
  const stillFailed = pageFailure?.document === open?.document && pageFailure?.width === width;
  const drawError = failure ?? (stillFailed ? pageFailure.message : null);
  const trouble = error ?? (drawError && `The preview couldn’t be drawn: ${drawError}`);

  useLayoutEffect(() => {
    const element = host.current as HTMLElement;
    const measure = () => setRoom(element.clientWidth);
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    return () => observer.disconnect();
  }, []);

  const shownPage = Math.min(page, Math.max(1, count));

  function goToPage(wanted: number) {
    const number = Math.min(Math.max(1, wanted), Math.max(1, count));
    setPage(number);
    const target = pages.current?.children[number - 1];
    if (!target) return;
    // The nearest edge of a page that is taller than the view may be its end.
    const tall = target.clientHeight > host.current!.clientHeight;
    target.scrollIntoView({ block: tall ? 'start' : 'nearest' });
  }

  // A change of the zoom keeps the middle of the view where it is.
  const kept = useRef<{ x: number; y: number } | null>(null);
  function changeZoom(wanted: number) {
    const { scrollLeft, scrollTop, clientWidth, clientHeight } = host.current!;
    const { offsetWidth = 1, offsetHeight = 1, offsetTop = 0 } = pages.current ?? {};
    kept.current = {
      x: (scrollLeft + clientWidth / 2) / offsetWidth,
      y: (scrollTop + clientHeight / 2 - offsetTop) / offsetHeight,
    };
    setZoom(wanted);
  }
  useLayoutEffect(() => {
    if (!kept.current || !pages.current || !host.current) return;
    const { offsetWidth, offsetHeight, offsetTop } = pages.current;
    const { clientWidth, clientHeight } = host.current;
    host.current.scrollLeft = kept.current.x * offsetWidth - clientWidth / 2;
    host.current.scrollTop = kept.current.y * offsetHeight + offsetTop - clientHeight / 2;
    kept.current = null;
  }, [zoom]);

  return (
    <section
      ref={host}
      aria-label={label}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by key
      tabIndex={0}
      className="pdf-preview"
    >
      <div className="pdf-preview-top">
        {trouble && (
          <p role="alert" className="pdf-preview-error">
            {trouble}
          </p>
        )}
        <div className="pdf-preview-tools">
          <span>
            Page
            <NumberInput
              aria-label="Preview page"
              className="pdf-preview-number"
              value={shownPage}
              min={1}
              max={Math.max(1, count)}
              onCommit={goToPage}
            />
            {count > 0 && `of ${count}`}
          </span>
          <span>
            Zoom
            <Select
              aria-label="Preview zoom"
              className="pdf-preview-zoom"
              value={zoom}
              onChange={(event) => changeZoom(Number(event.target.value))}
            >
              {ZOOMS.map(([value, text]) => (
                <option key={value} value={value}>
                  {text}
                </option>
              ))}
            </Select>
          </span>
        </div>
      </div>
      {open && room > 0 && (
        // biome-ignore lint/a11y/useSemanticElements: the pages are no form fields
        <div ref={pages} role="group" aria-label={`${count} pages`} className="pdf-preview-pages">
          {open.shapes.map((shape, index) => (
            <PdfPage
              key={index}
              document={open.document}
              number={index + 1}
              count={count}
              width={width}
              height={width * shape}
              onFailure={setPageFailure}
            />
          ))}
        </div>
      )}
      {(loading || reading) && (
        <div className="pdf-preview-loading">
          <UpdatingBadge />
        </div>
      )}
    </section>
  );
}
