import { withOpacity } from '@shared/colors';
import { textDirection } from '@shared/export/direction';
import type { GifLayout } from '@shared/export/gif/layout';
import type { Rect } from '@shared/geometry';
import { INK, type Surface, startOf, WHITE } from '../video/surface';

const GREY = '#e2e8f0';

export function drawCard(surface: Surface, layout: GifLayout, title: string, subtitle: string): void {
  const { width, height, unit: u } = layout;
  surface.clear(surface.accent);
  surface.font(600, Math.round(34 * u), 'center', 'middle');
  const lines = surface.wrap(title, 0.8 * width, 3);
  const first = height / 2 - (lines.length - 1) * 22 * u - 14 * u;
  const below = surface.write(surface.onAccent, lines, width / 2, first, 44 * u);
  surface.font(400, Math.round(18 * u), 'center', 'middle');
  surface.write(withOpacity(surface.onAccent, 0.85), [subtitle], width / 2, below);
}

export function drawPart(surface: Surface, layout: GifLayout, picture: ImageBitmap, part: Rect): void {
  const { width, pictureHeight: height } = layout;
  surface.fill(GREY, { x: 0, y: 0, width, height });
  const scale = Math.min(width / part.width, height / part.height);
  const [w, h] = [part.width * scale, part.height * scale];
  const [x, y] = [(width - w) / 2, (height - h) / 2];
  surface.context.imageSmoothingQuality = 'high';
  surface.context.drawImage(picture, part.x, part.y, part.width, part.height, x, y, w, h);
}

/** An empty `number` gets no pill. */
export function drawCaption(surface: Surface, layout: GifLayout, number: string, title: string): void {
  const { width, height, pictureHeight: top, unit: u } = layout;
  surface.fill(WHITE, { x: 0, y: top, width, height: height - top });
  surface.fill(GREY, { x: 0, y: top, width, height: Math.max(1, u) });
  const middle = (top + height) / 2;
  let indent = 16 * u;
  if (number) {
    surface.font(600, Math.round(15 * u), 'center', 'middle');
    const pill = Math.max(28 * u, surface.measure(number) + 16 * u);
    const x = textDirection(title) === 'rtl' ? width - indent - pill : indent;
    surface.fill(surface.accent, { x, y: middle - 14 * u, width: pill, height: 28 * u }, 14 * u);
    surface.write(surface.onAccent, [number], x + pill / 2, middle + u);
    indent += pill + 12 * u;
  }
  const { align, x } = startOf(title, indent, width - indent);
  surface.font(600, Math.round(17 * u), align, 'middle');
  const lines = surface.wrap(title || 'Untitled step', width - indent - 16 * u, 2);
  surface.write(INK, lines, x, middle - (lines.length - 1) * 11 * u + u, 22 * u);
}
