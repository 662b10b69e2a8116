import { ImageRun, PageNumber, Paragraph, type ParagraphChild, TableCell, TableRow, TextRun } from 'docx';
import { logoPicture } from '../office/pictures';
import { bandUsed, pictureHeight } from '../print/bands';
import { fillPlaceholders } from '../richtext';
import type { BandZone, TextLook } from '../template';
import type { Block, WordContext } from './context';
import { HAIRLINE, hex, noBorders, rule, runLook } from './looks';
import { embedded, lineRuns } from './runs';
import { fixedTable } from './tables';
import { PX_MM, tw } from './units';

export function bandTable(context: WordContext, which: 'header' | 'footer'): Block[] {
  const band = context.template[which];
  if (!bandUsed(band)) return [new Paragraph({})];
  const width = tw(context.usable.width);
  const third = Math.floor(width / 3);
  const cells = (['left', 'center', 'right'] as const).map((side) => {
    const zone = new Paragraph({
      style: which,
      alignment: side,
      children: zoneRuns(context, band[side], band.look),
    });
    return new TableCell({ verticalAlign: 'center', children: [zone] });
  });
  const divider = { [which === 'header' ? 'bottom' : 'top']: rule(5, hex(band.look.color, '94A3B8')) };
  const table = fixedTable([third, third, width - 2 * third], {
    borders: { ...noBorders, ...(band.divider && divider) },
    rows: [new TableRow({ children: cells })],
  });
  // A header or footer ends with a paragraph; Word would add one of full height.
  return [table, new Paragraph({ spacing: HAIRLINE })];
}

const FIELDS = new Map([
  ['[[Page]]', PageNumber.CURRENT],
  ['[[Pages]]', PageNumber.TOTAL_PAGES_IN_SECTION],
]);

function zoneRuns({ values, media }: WordContext, zone: BandZone, textLook: TextLook): ParagraphChild[] {
  const look = runLook(textLook);
  const text = zone.text.split(/(\[\[Pages?\]\])/).flatMap((piece) => {
    const field = FIELDS.get(piece);
    if (field) return new TextRun({ ...look, children: [field] });
    return piece ? lineRuns(embedded(fillPlaceholders(piece, values)), look) : [];
  });
  const logo = logoPicture(zone.image);
  if (!logo) return text;
  const height = pictureHeight(zone) * PX_MM;
  const transformation = { width: (height * logo.width) / logo.height, height };
  const image = new ImageRun({ ...media.add(logo), transformation });
  return text.length > 0 ? [image, ...lineRuns('  ', look), ...text] : [image];
}
