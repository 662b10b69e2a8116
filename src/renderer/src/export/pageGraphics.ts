import { num, safeColor, safeImage } from '@shared/export/safeValues';
import type { CoverImage, CoverLine, CoverShape, DocumentTemplate } from '@shared/export/template';
import { pageMm } from '@shared/export/template/parts';
import { watermarkScale } from '@shared/export/watermarkScale';
import { loadImage } from '@/lib/imageSize';
import { emptyCanvas, encodeCanvas } from './encodeCanvas';

/** Page graphics are painted at 150 pixels per inch. */
const PX_MM = 150 / 25.4;
const PX_PT = 150 / 72;

type Context = CanvasRenderingContext2D;
type Box = [x: number, y: number, w: number, h: number];

/** The cover's background, shapes, lines and pictures as a PNG; null when it has none. */
export async function paintCoverGraphics(template: DocumentTemplate): Promise<Uint8Array | null> {
  const background = safeColor(template.cover.background, '');
  const elements = template.cover.elements
    .filter((element) => element.kind !== 'text' && element.kind !== 'table')
    .filter((element) => element.kind !== 'image' || safeImage(element.src));
  if (!background && elements.length === 0) return null;
  const context = pageCanvas(template, background);
  const [across, down] = [context.canvas.width / 100, context.canvas.height / 100];
  for (const element of elements) {
    const box: Box = [element.x * across, element.y * down, element.w * across, element.h * down];
    context.save();
    if (element.kind === 'shape') paintShape(context, element, box);
    else if (element.kind === 'line') paintLine(context, element, box);
    else await paintImage(context, element, box);
    context.restore();
  }
  return toPng(context.canvas);
}

/** The page colour, a watermark or both as a PNG; null when there is neither. */
export async function paintPageLayer(
  template: DocumentTemplate,
  watermark: string,
  withBackground: boolean,
): Promise<Uint8Array | null> {
  const background = withBackground ? safeColor(template.page.background, '') : '';
  if (!background && !watermark.trim()) return null;
  const context = pageCanvas(template, background);
  if (watermark.trim()) paintWatermark(context, watermark, template);
  return toPng(context.canvas);
}

function pageCanvas({ page }: DocumentTemplate, background: string): Context {
  const { width, height } = pageMm(page);
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(width * PX_MM);
  canvas.height = Math.round(height * PX_MM);
  const context = canvas.getContext('2d')!;
  context.fillStyle = background || 'transparent';
  context.fillRect(0, 0, canvas.width, canvas.height);
  return context;
}

function toPng(canvas: HTMLCanvasElement): Promise<Uint8Array> {
  return encodeCanvas(canvas, 'image/png', 1)
    .catch((cause) => {
      throw new Error('Could not draw the page design', { cause });
    })
    .finally(() => emptyCanvas(canvas));
}

function roundRect(context: Context, [x, y, w, h]: Box, radiusMm: number): void {
  context.beginPath();
  context.roundRect(x, y, w, h, Math.max(0, Math.min(radiusMm * PX_MM, w / 2, h / 2)));
}

function paintShape(context: Context, element: CoverShape, box: Box): void {
  const { shape, fill, stroke, strokeWidth, radius, opacity } = element;
  const [x, y, w, h] = box;
  context.globalAlpha = num(opacity, 0, 1);
  if (shape === 'ellipse') {
    context.beginPath();
    context.ellipse(x + w / 2, y + h / 2, Math.abs(w / 2), Math.abs(h / 2), 0, 0, 2 * Math.PI);
  } else roundRect(context, box, radius);
  context.fillStyle = safeColor(fill);
  context.fill();
  if (!stroke || strokeWidth <= 0) return;
  context.strokeStyle = safeColor(stroke, '#000000');
  context.lineWidth = strokeWidth * PX_PT;
  context.stroke();
}

function paintLine(context: Context, { stroke, strokeWidth, dashed }: CoverLine, [x, y, w]: Box): void {
  const width = Math.max(0.25, strokeWidth) * PX_PT;
  context.strokeStyle = safeColor(stroke, '#0f172a');
  context.lineWidth = width;
  if (dashed) context.setLineDash([4 * width, 3 * width]);
  context.beginPath();
  context.moveTo(x, y + width / 2);
  context.lineTo(x + w, y + width / 2);
  context.stroke();
}

async function paintImage(context: Context, { src, fit, radius }: CoverImage, box: Box): Promise<void> {
  const image = await loadImage(src);
  if (!image) return;
  const [x, y, w, h] = box;
  const scale = (fit === 'cover' ? Math.max : Math.min)(w / image.naturalWidth, h / image.naturalHeight);
  const [width, height] = [image.naturalWidth * scale, image.naturalHeight * scale];
  roundRect(context, box, radius);
  context.clip();
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, x + (w - width) / 2, y + (h - height) / 2, width, height);
}

function paintWatermark(context: Context, text: string, { page }: DocumentTemplate): void {
  const { opacity, color, angle } = page.watermark;
  const { width, height } = context.canvas;
  const font = (pixels: number) => `700 ${pixels}px 'Segoe UI', Arial, sans-serif`;
  const wanted = num(page.watermark.size, 8, 300) * PX_PT;
  context.font = font(wanted);
  const size = { width: context.measureText(text).width, height: wanted };
  context.font = font(wanted * watermarkScale({ width, height }, size, angle));
  context.globalAlpha = num(opacity, 0.02, 1);
  context.fillStyle = safeColor(color, '#94a3b8');
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.translate(width / 2, height / 2);
  context.rotate((angle * Math.PI) / 180);
  context.fillText(text, 0, 0);
}
