import { contrast, hexColor, safeAccent, WHITE } from '@shared/colors';
import type { ExportOptions } from '@shared/export/options';
import { drawArea } from '@/annotate/pixelate';
import { loadImage } from './images';

/** What dark pages and the cards of videos are filled with, or nearly so. */
export const DARK = '#0f172a';

/** The colour under the logo of an export's cover. */
export function coverGround({ format, theme, accent, cover }: ExportOptions): string {
  // A web page has the logo below its banner.
  if (format === 'html') return theme === 'dark' ? DARK : WHITE;
  if (cover.layout === 'banner') return safeAccent(accent);
  return format === 'video' ? DARK : WHITE;
}

/** Side of the small copy whose pixels are compared. */
const SAMPLE = 64;

/** The colours in each connected area, which is mostly a letter or a sign. */
function connectedAreas({ data }: ImageData): string[][] {
  const rest = new Set<number>();
  for (let at = 0; at < data.length; at += 4) if (data[at + 3]! >= 64) rest.add(at);
  const areas: string[][] = [];
  for (const start of rest) {
    const area = [start];
    rest.delete(start);
    for (const at of area) {
      area.push(...[at - 4, at + 4, at - 4 * SAMPLE, at + 4 * SAMPLE].filter((next) => rest.delete(next)));
    }
    areas.push(area.map((at) => hexColor([...data.subarray(at, at + 3)])));
  }
  return areas;
}

/** Whether a logo cannot be read on its ground, while a white plate hides no more than a sign. */
export async function needsPlate(logo: string, ground: string): Promise<boolean> {
  if (!logo || ground === WHITE) return false;
  const image = await loadImage(logo).catch(() => null);
  if (!image) return false;
  const size = { width: SAMPLE, height: SAMPLE };
  const context = drawArea(image, { x: 0, y: 0, width: image.width, height: image.height }, size);
  const areas = connectedAreas(context.getImageData(0, 0, SAMPLE, SAMPLE));
  const contrasts = (back: string) =>
    areas.map((area) => Math.max(...area.map((color) => contrast(color, back))));
  const [onGround, onPlate] = [contrasts(ground), contrasts(WHITE)];
  const gained = onGround.filter((ratio, at) => ratio < 3 && onPlate[at]! > 1.5 * ratio);
  const lost = onPlate.filter((ratio) => ratio <= 1.4);
  // A name can still be read where only a sign beside it disappears.
  const sign = areas.length / 6;
  return gained.length > sign && lost.length <= sign;
}

/** The logo as it is, or on a white plate if it needs one. */
export async function legibleLogo(logo: string, ground: string): Promise<string> {
  if (!(await needsPlate(logo, ground))) return logo;
  const image = await loadImage(logo);
  const margin = Math.ceil(Math.min(image.width, image.height) / 8);
  const size = { width: image.width + 2 * margin, height: image.height + 2 * margin };
  const context = drawArea(image, { x: -margin, y: -margin, ...size }, size);
  context.globalCompositeOperation = 'destination-over';
  context.fillStyle = WHITE;
  context.roundRect(0, 0, size.width, size.height, margin / 2);
  context.fill();
  return context.canvas.toDataURL();
}
