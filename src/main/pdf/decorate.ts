import {
  type Color,
  degrees,
  drawRectangle,
  drawSvgPath,
  drawText,
  LineCapStyle,
  PDFArray,
  type PDFContext,
  type PDFFont,
  PDFName,
  type PDFOperator,
  type PDFPage,
  rgb,
} from '@cantoo/pdf-lib';
import type { PageBorder, PdfDecoration, Watermark } from '@shared/export/pdfSettings';
import { num } from '@shared/export/safeValues';
import { watermarkLabel } from '@shared/export/watermarkLabel';
import { watermarkScale } from '@shared/export/watermarkScale';
import { roundedRect } from './roundedRect';

/** Points per millimetre. */
const MM = 72 / 25.4;

const WIDEST_BORDER = 20;
const WATERMARK_FONT = PDFName.of('DovraWatermark');
const WATERMARK_OPACITY = PDFName.of('DovraWatermarkOpacity');
/** Height of capitals as a share of the font size. */
const CAPITALS = 0.72;

interface Look {
  decoration: PdfDecoration;
  /** Null when there is no watermark. */
  font: PDFFont | null;
  /** Covers never have the page background. */
  background: boolean;
}

/** Draws the page's background, border and watermark under and over what is printed on it. */
export function decorate(page: PDFPage, { decoration, font, background }: Look): void {
  const { border, watermark } = decoration;
  const { x, y, width, height } = page.getMediaBox();
  const under: PDFOperator[] = [];
  const over: PDFOperator[] = [];

  const fill = background && color(decoration.background);
  if (fill) {
    const flat = { rotate: degrees(0), xSkew: degrees(0), ySkew: degrees(0), borderWidth: 0 };
    under.push(...drawRectangle({ x, y, width, height, color: fill, borderColor: undefined, ...flat }));
  }
  if (border) over.push(...borderLines(page, border));
  if (watermark && font)
    (watermark.placement === 'behind' ? under : over).push(...watermarkText(page, watermark, font));
  layer(page, under, over);
}

/** A text of six hexadecimal digits, with or without "#"; null for any other. */
function color(text: string): Color | null {
  const [, ...channels] = /^\s*#?([\da-f]{2})([\da-f]{2})([\da-f]{2})\s*$/i.exec(text) ?? [];
  if (channels.length === 0) return null;
  const [red = 0, green = 0, blue = 0] = channels.map((channel) => Number.parseInt(channel, 16) / 255);
  return rgb(red, green, blue);
}

function borderLines(page: PDFPage, { style, width, color: name, inset, radius }: PageBorder): PDFOperator[] {
  const stroke = color(name);
  if (!stroke || !(width > 0)) return [];
  const box = page.getMediaBox();
  const line = Math.min(width, WIDEST_BORDER);
  const dashes = { dashed: [4 * line, 2.5 * line], dotted: [0.01 * line, 2 * line] };
  const offsets = style === 'double' ? [0, 2 * line + 1.5] : [0];
  return offsets.flatMap((offset) => {
    const edge = inset * MM + line / 2 + offset;
    const corner = Math.max(0, radius * MM - offset);
    return drawSvgPath(roundedRect(edge, edge, box.width - 2 * edge, box.height - 2 * edge, corner), {
      x: box.x,
      y: box.y + box.height,
      scale: 1,
      color: undefined,
      borderColor: stroke,
      borderWidth: line,
      borderDashArray: style === 'dashed' || style === 'dotted' ? dashes[style] : undefined,
      borderLineCap: style === 'dotted' ? LineCapStyle.Round : undefined,
    });
  });
}

function watermarkText(page: PDFPage, watermark: Watermark, font: PDFFont): PDFOperator[] {
  const ink = color(watermark.color);
  const label = watermarkLabel(watermark.text);
  if (!ink || !label) return [];
  const { x, y, width, height } = page.getMediaBox();
  const wanted = num(watermark.size, 8, 300);
  const text = { width: font.widthOfTextAtSize(label, wanted), height: wanted };
  const size = wanted * watermarkScale({ width, height }, text, watermark.angle);
  const [halfWidth, halfHeight] = [font.widthOfTextAtSize(label, size) / 2, (CAPITALS * size) / 2];
  const angle = (-watermark.angle * Math.PI) / 180;
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)];

  page.node.setFontDictionary(WATERMARK_FONT, font.ref);
  const opacity = num(watermark.opacity, 0.02, 1);
  page.node.setExtGState(WATERMARK_OPACITY, page.doc.context.obj({ Type: 'ExtGState', ca: opacity }));
  return drawText(font.encodeText(label), {
    x: x + width / 2 - halfWidth * cos + halfHeight * sin,
    y: y + height / 2 - halfWidth * sin - halfHeight * cos,
    size,
    font: WATERMARK_FONT,
    color: ink,
    rotate: degrees(-watermark.angle),
    xSkew: degrees(0),
    ySkew: degrees(0),
    graphicsState: WATERMARK_OPACITY,
  });
}

/** The printed content leaves its own scale behind, so it is shut in between. */
function layer(page: PDFPage, under: PDFOperator[], over: PDFOperator[]): void {
  const { context } = page.doc;
  const printed = page.node.normalizedEntries().Contents?.asArray() ?? [];
  const streams = [
    stream(context, under),
    context.getPushGraphicsStateContentStream(),
    ...printed,
    context.getPopGraphicsStateContentStream(),
    stream(context, over),
  ];
  const contents = PDFArray.withContext(context);
  for (const part of streams) if (part) contents.push(part);
  page.node.set(PDFName.of('Contents'), contents);
}

function stream(context: PDFContext, operators: PDFOperator[]) {
  return operators.length > 0 && context.register(context.contentStream(operators));
}
