import { Paragraph } from 'docx';
import { controlRows } from '../print/sopTables';
import { fittingLook, textHeight } from '../print/textHeight';
import { fillPlaceholders } from '../richtext';
import type { CoverElement, CoverTable, CoverText } from '../template';
import type { Block, WordContext } from './context';
import { hex, runLook, shade } from './looks';
import { pageLayer } from './pageLayer';
import { isRightToLeft, lineRuns } from './runs';
import { keyValue } from './tables';
import { tw } from './units';

/** Tables come before frames and a plain paragraph last, which is the order that LibreOffice lays out best. */
export function coverBlocks(context: WordContext, graphics: Uint8Array | null): Block[] {
  const { elements } = context.template.cover;
  return [
    ...pageLayer(context, graphics),
    ...elements.flatMap((element) => (element.kind === 'table' ? controlTable(context, element) : [])),
    ...elements.flatMap((element) => (element.kind === 'text' ? textFrame(context, element) : [])),
    new Paragraph({}),
  ];
}

function boxMm({ page }: WordContext, { x, y, w, h }: CoverElement) {
  const [across, down] = [page.width / 100, page.height / 100];
  return { left: x * across, top: y * down, width: w * across, height: h * down };
}

function controlTable(context: WordContext, element: CoverTable): Block[] {
  const { left, top, width } = boxMm(context, element);
  const table = keyValue(controlRows(context.sop), tw(width), {
    fill: hex(element.accent, 'F1F5F9'),
    look: element.look,
    float: { x: tw(left), y: tw(top) },
  });
  return [table, new Paragraph({})];
}

/** A program that lacks the design's font may take one that is so much wider. */
const WIDER = 1.25;

function textFrame(context: WordContext, element: CoverText): Block[] {
  const { align, valign, background, lineHeight } = element;
  const text = fillPlaceholders(element.text, context.values);
  if (!text.trim()) return [];
  const { left, top, width, height } = boxMm(context, element);
  const narrow = width / WIDER;
  // Texts at the top may get more lines in a wider font. Others get smaller, or a gap would be left for the line.
  const own = textHeight(text, fittingLook(element, text, { width, height }), width, lineHeight);
  const look = fittingLook(element, text, { width: narrow, height: valign === 'top' ? height : own });
  // A frame has no vertical alignment, so it is moved by the room that its text leaves.
  const room = height - textHeight(text, look, narrow, lineHeight);
  const y = Math.max(0, top + room * { top: 0, middle: 0.5, bottom: 1 }[valign]);
  const frame = new Paragraph({
    frame: {
      type: 'absolute',
      position: { x: tw(left), y: tw(y) },
      width: tw(width),
      // Frames that text flows around may not overlap, and cover texts can.
      wrap: 'none',
      anchor: { horizontal: 'page', vertical: 'page' },
    },
    bidirectional: isRightToLeft(text),
    alignment: align,
    shading: background ? shade(hex(background, 'FFFFFF')) : undefined,
    // "auto" would multiply the font's own line height. In exact lines lower than the letters, Word cuts these off.
    spacing: {
      line: Math.round(20 * look.size * Math.max(1, lineHeight)),
      lineRule: 'exact',
      before: 0,
      after: 0,
    },
    children: lineRuns(text, runLook(look)),
  });
  return [frame];
}
