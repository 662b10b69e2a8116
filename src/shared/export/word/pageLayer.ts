import { ImageRun, Paragraph } from 'docx';
import type { DocumentTemplate } from '../template';
import type { WordContext } from './context';
import { HAIRLINE } from './looks';
import { PX_MM } from './units';

/** Paint what Word cannot express into page-sized PNG pictures; null when there is nothing to paint. */
export interface PagePainters {
  paintCoverGraphics(template: DocumentTemplate): Promise<Uint8Array | null>;
  paintPageLayer(
    template: DocumentTemplate,
    watermark: string,
    withBackground: boolean,
  ): Promise<Uint8Array | null>;
}

/** A picture over the whole page, or nothing. Of two on the same side of the text, the higher `zIndex` is on top. */
export function pageLayer(
  { page, media }: WordContext,
  png: Uint8Array | null,
  { behind = true, zIndex = 1 } = {},
): Paragraph[] {
  if (!png) return [];
  const corner = { relative: 'page', offset: 0 } as const;
  const image = new ImageRun({
    ...media.add({ bytes: png, mime: 'image/png' }),
    transformation: { width: page.width * PX_MM, height: page.height * PX_MM },
    floating: {
      horizontalPosition: corner,
      verticalPosition: corner,
      behindDocument: behind,
      allowOverlap: true,
      zIndex,
    },
    decorative: true,
  });
  return [new Paragraph({ spacing: HAIRLINE, children: [image] })];
}
