import type { ExportStep } from '@shared/export/document';
import { frameOf } from './cards';
import { INK, type Surface, startOf, WHITE } from './surface';

/** Draws the band along the bottom of a step's scene and returns its height. */
export function drawCaption(surface: Surface, step: ExportStep, numbering: boolean): number {
  const { W, H, u } = frameOf(surface);
  const number = numbering ? step.number : '';
  const numberFont = () => surface.font(700, (number.length > 2 ? 22 : 30) * u, 'center', 'middle');
  numberFont();
  const pill = number ? Math.max(64 * u, surface.measure(number) + 28 * u) : 0;
  const indent = 60 * u + (number ? pill + 32 * u : 0);
  const room = W - indent - 60 * u;
  const { align, x } = startOf(step.title || step.text, indent, W - indent);
  const titleFont = () => surface.font(600, 40 * u, align, 'top');
  const textFont = () => surface.font(400, 28 * u, align, 'top');
  titleFont();
  const title = surface.wrap(step.title, room, 2);
  textFont();
  const text = surface.wrap(step.text, room, 3);
  const gap = title.length > 0 && text.length > 0 ? 12 : 0;
  const height = Math.round(Math.max(150, 40 + 46 * title.length + gap + 34 * text.length) * u);
  const top = H - height;

  surface.fill(WHITE, { x: 0, y: top, width: W, height });
  if (number) {
    const middle = top + height / 2;
    const pillX = align === 'left' ? 60 * u : W - 60 * u - pill;
    surface.fill(surface.accent, { x: pillX, y: middle - 32 * u, width: pill, height: 64 * u }, 32 * u);
    numberFont();
    surface.write(surface.onAccent, [number], pillX + pill / 2, middle + u);
  }
  titleFont();
  const below = surface.write(INK, title, x, top + 20 * u, 46 * u);
  textFont();
  surface.write('#64748b', text, x, below + gap * u, 34 * u);
  return height;
}
