import { writeFile } from 'node:fs/promises';
import { desktopCapturer, screen } from '@platform';
import type { PhysicalRect } from '@shared/geometry';
import { intersect } from '@shared/rects';
import sharp, { type OverlayOptions } from 'sharp';
import { PlainError } from '../errors';
import { localRect } from './area';

/**
 * A screenshot through the desktop's own capture sources: slower, but they work in virtual machines and
 * remote sessions. What lies on no display stays black, so that the picture always has the area's size.
 */
export async function compatGrab(area: PhysicalRect, path: string): Promise<void> {
  const displays = screen.getAllDisplays().filter(({ physicalBounds }) => intersect(physicalBounds, area));
  const thumbnail = {
    width: Math.max(...displays.map(({ physicalBounds }) => physicalBounds.width)),
    height: Math.max(...displays.map(({ physicalBounds }) => physicalBounds.height)),
  };
  const sources = await desktopCapturer.getSources({ kind: 'screen', thumbnail });
  const parts = displays.flatMap((display) => {
    const picture = sources.find(({ displayId }) => displayId === display.id)?.thumbnail;
    return picture ? [partOf(picture, display.physicalBounds, area)] : [];
  });
  if (parts.length === 0) throw new PlainError('No screen available to capture');
  const { width, height } = area;
  const picture = sharp({ create: { width, height, channels: 3, background: 'black' } })
    .composite(await Promise.all(parts))
    .png();
  await writeFile(path, await picture.toBuffer(), { flush: true });
}

/** What a display's picture, a data address, has to do with the area. */
async function partOf(picture: string, display: PhysicalRect, area: PhysicalRect): Promise<OverlayOptions> {
  const shown = intersect(display, area)!;
  const { x, y, width, height } = localRect(shown, display);
  const input = await sharp(Buffer.from(picture.slice(picture.indexOf(',') + 1), 'base64'))
    .extract({ left: x, top: y, width, height })
    .toBuffer();
  return { input, left: shown.x - area.x, top: shown.y - area.y };
}
