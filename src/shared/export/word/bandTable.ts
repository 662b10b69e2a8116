import { ImageRun, PageNumber, Paragraph, type ParagraphChild, TableCell, TableRow, TextRun } from 'docx';
import { textWidth } from '../../textWidth';
import { logoPicture } from '../office/pictures';
import { bandUsed, pictureHeight } from '../print/bands';
import { fillPlaceholders } from '../richtext';
import { safeFont } from '../safeValues';
import type { BandZone, TemplateBand, TextLook } from '../template';
import type { Block, WordContext } from './context';
import { HAIRLINE, hex, noBorders, rule, runLook } from './looks';
import { embedded, lineRuns } from './runs';
import { fixedTable } from './tables';
import { PX_MM, TW_MM, tw } from './units';

export function bandTable(context: WordContext, which: 'header' | 'footer'): Block[] {
  const band = context.template[which];
  if (!bandUsed(band)) return [new Paragraph({})];
  const columns = zoneWidths(context, band).filter(([, width]) => width > 0);
  const cells = columns.map(([side, width]) => {
    const zone = new Paragraph({
      style: which,
      alignment: side,
      children: zoneRuns(context, band[side], band.look, width),
    });
    return new TableCell({ verticalAlign: 'center', children: [zone] });
  });
  const divider = { [which === 'header' ? 'bottom' : 'top']: rule(5, hex(band.look.color, '94A3B8')) };
  const table = fixedTable(
    columns.map(([, width]) => width),
    {
      borders: { ...noBorders, ...(band.divider && divider) },
      rows: [new TableRow({ children: cells })],
    },
  );
  // A header or footer ends with a paragraph; Word would add one of full height.
  return [table, new Paragraph({ spacing: HAIRLINE })];
}

/** Twips. Zones without content leave their room to the others, and the middle one stays in the middle. */
function zoneWidths(context: WordContext, band: TemplateBand): ['left' | 'center' | 'right', number][] {
  const width = tw(context.usable.width);
  const [left, center, right] = [band.left, band.center, band.right].map((zone) =>
    neededWidth(context, zone, band.look),
  ) as [number, number, number];
  const side = Math.min(Math.floor(width / 3), Math.max(left, right));
  const atRight = center ? side : Math.min(right, Math.max(Math.floor(width / 2), width - left));
  const atLeft = center ? side : width - atRight;
  return [
    ['left', atLeft],
    ['center', width - atLeft - atRight],
    ['right', atRight],
  ];
}

/** An estimate with room to spare, as programs without the font take a wider one. */
function neededWidth({ values }: WordContext, zone: BandZone, look: TextLook): number {
  const logo = logoPicture(zone.image);
  const picture = logo ? (pictureHeight(zone) * logo.width) / logo.height + 3 : 0;
  const font = { ...look, family: safeFont(look.font) };
  const lines = fillPlaceholders(zone.text, values)
    .split('\n')
    .map((line) => textWidth(line, font));
  return Math.ceil(tw(picture) + 20 * 1.15 * Math.max(...lines));
}

const FIELDS = new Map([
  ['[[Page]]', PageNumber.CURRENT],
  ['[[Pages]]', PageNumber.TOTAL_PAGES_IN_SECTION],
]);

function zoneRuns(
  { values, media }: WordContext,
  zone: BandZone,
  textLook: TextLook,
  width: number,
): ParagraphChild[] {
  const look = runLook(textLook);
  const text = zone.text.split(/(\[\[Pages?\]\])/).flatMap((piece) => {
    const field = FIELDS.get(piece);
    if (field) return new TextRun({ ...look, children: [field] });
    return piece ? lineRuns(embedded(fillPlaceholders(piece, values)), look) : [];
  });
  const logo = logoPicture(zone.image);
  if (!logo) return text;
  // Word cuts off what is wider than its column.
  const height = Math.min(pictureHeight(zone), (width / TW_MM) * (logo.height / logo.width)) * PX_MM;
  const transformation = { width: (height * logo.width) / logo.height, height };
  const image = new ImageRun({ ...media.add(logo), transformation });
  return text.length > 0 ? [image, ...lineRuns('  ', look), ...text] : [image];
}
