import type { PlaceholderTable } from '../placeholderValues';
import { lookCss, num, safeColor, safeImage } from '../safeValues';
import type { BandZone, DocumentTemplate, TemplateBand, TemplatePage } from '../template';
import { templateText } from './templateText';

/** Millimetres per point. */
export const PT_MM = 25.4 / 72;

/** Between a band and the text of the page. */
const BAND_GAP_MM = 3;

/** From the paper's edge to a band. */
export const BAND_EDGE_MM = 4;
const LINE_HEIGHT = 1.35;
const DIVIDER_ROOM_MM = 2.5;

type Zone = 'left' | 'center' | 'right';

function zoneUsed({ text, image }: BandZone): boolean {
  return text.trim() !== '' || safeImage(image) !== '';
}

export function bandUsed(band: TemplateBand): boolean {
  return band.enabled && [band.left, band.center, band.right].some(zoneUsed);
}

/** Millimetres. */
function bandHeight(band: TemplateBand): number {
  const zones = [band.left, band.center, band.right];
  const lines = Math.max(1, ...zones.map(({ text }) => (text ? text.split('\n').length : 0)));
  const pictures = zones.filter(({ image }) => safeImage(image)).map(pictureHeight);
  const content = Math.max(band.look.size * LINE_HEIGHT * PT_MM * lines, ...pictures);
  return content + (band.divider ? DIVIDER_ROOM_MM : 0);
}

export function pictureHeight({ imageHeight }: BandZone): number {
  return num(imageHeight, 3, 40);
}

/** How far a page border pushes the bands inwards, in millimetres. */
export function bandOffset({ page: { border } }: DocumentTemplate): number {
  return border.style !== 'none' && border.width > 0
    ? Math.max(0, border.inset + DIVIDER_ROOM_MM - BAND_EDGE_MM)
    : 0;
}

/** The page's margins in millimetres, grown to make room for the bands. */
export function effectiveMargins(design: DocumentTemplate): TemplatePage['margins'] {
  const { margins } = design.page;
  const edge = BAND_EDGE_MM + bandOffset(design);
  const room = (band: TemplateBand, margin: number) =>
    bandUsed(band) ? Math.max(margin, edge + bandHeight(band) + BAND_GAP_MM) : margin;
  return {
    ...margins,
    top: room(design.header, margins.top),
    bottom: room(design.footer, margins.bottom),
  };
}

/** The template that the printer draws at the top or bottom of every page. */
export function bandTemplate(
  band: TemplateBand,
  which: 'header' | 'footer',
  margins: TemplatePage['margins'],
  offset: number,
  values: PlaceholderTable,
): string {
  // Without any template the printer would draw one of its own.
  if (!bandUsed(band)) return '<div></div>';
  const [edge, inner] = which === 'header' ? ['top', 'bottom'] : ['bottom', 'top'];
  const centered = zoneUsed(band.center);
  const beside = zoneUsed(band.left) || zoneUsed(band.right);
  const zones = (['left', 'center', 'right'] as const).filter((zone) =>
    zone === 'center' ? centered : beside,
  );
  // Where both sides do not fit, a short one stays whole and two long ones share the width.
  const columns = `repeat(${zones.length}, minmax(0, ${centered ? '1fr' : 'max-content'}))`;
  const rule = band.divider
    ? `; border-${inner}: 0.6pt solid ${safeColor(band.look.color, '#94a3b8')}; padding-${inner}: 2mm`
    : '';
  const look = lookCss(band.look).replaceAll('"', "'");
  return (
    `<div style="box-sizing: border-box; width: 100%; margin: 0; padding: 0 ${margins.right}mm 0 ${margins.left}mm; ` +
    `padding-${edge}: ${offset}mm; ${look}; line-height: ${LINE_HEIGHT}; ` +
    'print-color-adjust: exact; -webkit-print-color-adjust: exact">' +
    `<div style="display: grid; grid-template-columns: ${columns}; justify-content: space-between; ` +
    `align-items: center; gap: 4mm${rule}">` +
    zones.map((zone) => zoneHtml(band[zone], zone, values)).join('') +
    '</div></div>'
  );
}

const SIDES = { left: 'flex-start', center: 'center', right: 'flex-end' };

function zoneHtml(zone: BandZone, side: Zone, values: PlaceholderTable): string {
  const src = safeImage(zone.image);
  const image = src
    ? `<img src="${src}" alt="" style="height: ${pictureHeight(zone)}mm; max-width: 100%; object-fit: contain; flex: none">`
    : '';
  const lines = zone.text.trim() ? zone.text.split(/\r?\n/) : [];
  const text = lines.map((line) => lineHtml(line, SIDES[side], values)).join('');
  return (
    '<div style="min-width: 0; display: flex; align-items: center; gap: 2mm; ' +
    `justify-content: ${SIDES[side]}">${image}${text && `<div style="min-width: 0">${text}</div>`}</div>`
  );
}

/** From the first page number to the last, with a word like "Page" before them. */
const PAGE_NUMBER = /(?:^[^\s[\]]+ +)?\[\[Pages?\]\](?:.*\[\[Pages?\]\])?/;

/** A line that is too long is cut beside its page number. */
function lineHtml(line: string, justify: string, values: PlaceholderTable): string {
  const [number = ''] = PAGE_NUMBER.exec(line) ?? [];
  const at = number ? line.indexOf(number) : line.length;
  const piece = (text: string, css: string) =>
    text && `<span style="${css}; unicode-bidi: plaintext">${templateText(text, values, true)}</span>`;
  const cut = 'min-width: 0; overflow: hidden; text-overflow: ellipsis';
  return (
    `<div style="display: flex; justify-content: ${justify}; min-height: ${LINE_HEIGHT}em; white-space: pre">` +
    piece(line.slice(0, at), cut) +
    piece(number, 'flex: none') +
    piece(line.slice(at + number.length), cut) +
    '</div>'
  );
}
