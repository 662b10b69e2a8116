import { withOpacity } from '@shared/colors';
import type { ExportStep } from '@shared/export/document';
import type { coverContent } from '@shared/export/web/cover';
import { INK, type Surface, startOf, WHITE } from './surface';

export type Cover = Omit<ReturnType<typeof coverContent>, 'logo'> & { logo: HTMLImageElement | null };

/** Width, height and the unit that scales sizes designed for 1080 lines. */
export function frameOf({ canvas: { width, height } }: Surface) {
  return { W: width, H: height, u: height / 1080 };
}

export function drawTitleCard(surface: Surface, cover: Cover): void {
  const { W, H, u } = frameOf(surface);
  const { layout, logo } = cover;
  const [ground, ink] = layout === 'banner' ? [surface.accent, surface.onAccent] : [INK, WHITE];
  surface.clear(ground);
  surface.fill(surface.accent, { x: 0, y: 0, width: W, height: 10 * u });
  const centered = layout === 'centered';
  const { align, x } = centered
    ? ({ align: 'center', x: W / 2 } as const)
    : startOf(cover.title, 140 * u, W - 140 * u);
  const room = W - 280 * u;
  let y = H / 2 - 40 * u;
  if (logo) {
    const scale = Math.min((260 * u) / logo.width, (110 * u) / logo.height);
    const [width, height] = [logo.width * scale, logo.height * scale];
    surface.context.imageSmoothingQuality = 'high';
    surface.context.drawImage(
      logo,
      { left: x, center: x - width / 2, right: x - width }[align],
      y - 230 * u,
      width,
      height,
    );
  }
  surface.font(700, 78 * u, align, 'alphabetic');
  y = surface.write(ink, surface.wrap(cover.title, room, 2), x, y, 92 * u);
  const soft = withOpacity(ink, 0.8);
  surface.font(400, 36 * u, align, 'alphabetic');
  const details = [cover.subtitle, cover.meta].flatMap((text) => surface.wrap(text, room, 1));
  surface.write(soft, details, x, y + 10 * u, 56 * u);
  surface.font(400, 28 * u, align, 'alphabetic');
  surface.write(soft, surface.wrap(cover.author, room, 1), x, H - 110 * u);
}

export function drawEndCard(surface: Surface, title: string): void {
  const { W, H, u } = frameOf(surface);
  surface.clear(INK);
  surface.font(700, 72 * u, 'center', 'alphabetic');
  surface.write(WHITE, ["That's it!"], W / 2, H / 2 - 10 * u);
  surface.font(400, 34 * u, 'center', 'alphabetic');
  // The marks keep the signs around a name of another direction in their places.
  const sentence = (name: string) => `You finished “\u2068${name}\u2069”.`;
  const [fitting = ''] = surface.wrap(title, W - 120 * u - surface.measure(sentence('')), 1);
  surface.write('rgb(255 255 255 / 75%)', [sentence(fitting)], W / 2, H / 2 + 56 * u);
}

export function drawTextCard(surface: Surface, { title, text }: ExportStep): void {
  const { W, H, u } = frameOf(surface);
  const width = Math.min(W - 240 * u, 1300 * u);
  const card = { x: (W - width) / 2, y: 0.22 * H, width, height: 0.56 * H };
  const room = width - 140 * u;
  const { align, x } = startOf(title || text, card.x + 70 * u, card.x + 70 * u + room);
  surface.clear('#eef1f6');
  surface.fill(WHITE, card, 28 * u);
  // The card is still the current path, so the bar follows its corners.
  surface.context.save();
  surface.context.clip();
  const barX = align === 'left' ? card.x : card.x + width - 12 * u;
  surface.fill(surface.accent, { ...card, x: barX, width: 12 * u });
  surface.context.restore();
  surface.font(700, 56 * u, align, 'alphabetic');
  const y = surface.write(INK, surface.wrap(title, room, 2), x, card.y + 110 * u, 66 * u);
  surface.font(400, 32 * u, align, 'alphabetic');
  surface.write('#475569', surface.wrap(text, room, 5), x, y + 46 * u, 46 * u);
}
