import type { PlaceholderTable } from '@shared/export/placeholderValues';
import { boxCss, COVER_CSS, coverElementHtml } from '@shared/export/print/cover';
import type { SopInfo } from '@shared/export/sop';
import type { CoverElement, DocumentTemplate } from '@shared/export/template';
import { pageMm } from '@shared/export/template/parts';
import { useCallback, useMemo, useState } from 'react';
import { createPortal } from 'react-dom';
import { useShallow } from 'zustand/react/shallow';

export interface CoverContent {
  template: DocumentTemplate;
  values: PlaceholderTable;
  sop: SopInfo;
}

/** The cover's print markup at paper size. A shadow root keeps the application's styles out of it. */
export function CoverDrawing({ scale, ...content }: CoverContent & { scale: number }) {
  const [root, setRoot] = useState<ShadowRoot | null>(null);
  const attach = useCallback((host: HTMLElement | null) => {
    if (host) setRoot(host.shadowRoot ?? host.attachShadow({ mode: 'open' }));
  }, []);
  const { page, cover } = content.template;
  const { width, height } = pageMm(page);
  const paper = {
    width: `${width}mm`,
    height: `${height}mm`,
    transform: `scale(${scale})`,
    transformOrigin: '0 0',
  };
  return (
    <div ref={attach} aria-hidden="true" className="cover-canvas-drawing">
      {root &&
        createPortal(
          <div className="vl-cover" style={paper}>
            <style>{COVER_CSS}</style>
            {cover.elements.map((element) => (
              <DrawnElement key={element.id} element={element} {...content} />
            ))}
          </div>,
          root,
        )}
    </div>
  );
}

const WHOLE_BOX = { x: 0, y: 0, w: 100, h: 100 };

/** Fills a wrapper that has the element's box, so that a drag does not parse a picture's megabytes at every move. */
function DrawnElement({ element, template, values, sop }: CoverContent & { element: CoverElement }) {
  const unplaced = useShallow((placed: CoverElement) => ({ ...placed, ...WHOLE_BOX }))(element);
  const page = pageMm(template.page);
  const [width, height] = [(page.width * element.w) / 100, (page.height * element.h) / 100];
  // The rest of the design does not change an element's markup.
  const markup = useMemo(
    () => ({ __html: coverElementHtml(unplaced, { width, height }, { values, sop }) }),
    [unplaced, width, height, values, sop],
  );
  return (
    <div
      ref={(wrapper) => wrapper?.setAttribute('style', boxCss(element))}
      className="el"
      // The print code escapes every value of the design.
      dangerouslySetInnerHTML={markup}
    />
  );
}
