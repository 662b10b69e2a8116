import { inkOn } from '../../colors';
import { logoPicture } from '../office/pictures';
import type { CoverContent } from '../web/cover';
import { fit, HEADING_COLOR, hex, label, outlinedPlate } from './shapes';
import { type Box, type Shape, type Slide, W } from './slide';

export function titleSlide(cover: CoverContent, accent: string, notes: string): Slide {
  const { layout, title, subtitle, meta, author } = cover;
  const [banner, centered] = [layout === 'banner', layout === 'centered'];
  const ink = banner ? hex(inkOn(`#${accent}`)) : HEADING_COLOR;
  const [soft, softer] = ink === 'FFFFFF' ? ['E2E8F0', 'CBD5E1'] : ['475569', '64748B'];
  const x = centered ? 0.8 : 0.95;
  const row = (y: number, height: number): Box => [x, y, W - 2 * x, height];
  const line = (text: string, box: Box, size: number, color: string) =>
    text ? [label(box, { text, size, color }, { centered })] : [];

  const shapes: Shape[] = layout === 'classic' ? [outlinedPlate([0.6, 2.2, 0.12, 2.6], accent)] : [];
  const logo = logoPicture(cover.logo);
  if (logo) {
    const box = fit(logo.width, logo.height, [centered ? W / 2 - 1.25 : 0.95, 0.7, 2.5, 1]);
    shapes.push({ kind: 'picture', box, file: logo, alt: '' });
  }
  shapes.push(
    label(
      row(2.15, 1.3),
      { text: title, size: 40, bold: true, color: ink },
      { title: true, centered, anchor: 'bottom', shrink: true },
    ),
    ...line(subtitle, row(3.5, 0.6), 20, soft),
    ...line(meta, row(subtitle ? 4.1 : 3.5, 0.45), 14, softer),
    ...line(author, row(5.6, 0.5), 16, ink),
  );
  return { background: banner ? accent : 'FFFFFF', shapes, notes };
}
