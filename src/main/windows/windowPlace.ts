import { join } from 'node:path';
import { type AppWindow, app, type Display, screen } from '@platform';
import type { DipRect, Size } from '@shared/geometry';
import { objectOrNull } from '@shared/json';
import { rectContains } from '@shared/rects';
import { readJsonWithBackup, replaceFile } from '../atomic';

const placeFile = () => join(app.getPath('userData'), 'window.json');

/** Where the main window stood when it was closed last; nothing before that. */
export function lastPlace(): Partial<DipRect> {
  const { x, y, width, height } = objectOrNull(readJsonWithBackup(placeFile())) ?? {};
  const place = [x, y, width, height];
  if (!place.every(Number.isFinite)) return {};
  return placeOnScreen({ x, y, width, height } as DipRect, screen.getAllDisplays());
}

/** Screens come and go: a window keeps only its size when its title bar would be out of reach. */
export function placeOnScreen(
  { x, y, width, height }: DipRect,
  displays: readonly Pick<Display, 'workArea'>[],
): Size & Partial<DipRect> {
  const handle = { x: x + width / 2, y };
  const found = displays.find(({ workArea }) => rectContains(workArea, handle));
  const { workArea } = found ?? displays[0]!;
  const size = { width: Math.min(width, workArea.width), height: Math.min(height, workArea.height) };
  return found ? { x, y, ...size } : size;
}

export function keepPlace(window: AppWindow): void {
  window.on('closed', () => {
    try {
      replaceFile(placeFile(), JSON.stringify(window.getBounds()));
    } catch (error) {
      console.error('[window] Its place could not be kept', error);
    }
  });
}
