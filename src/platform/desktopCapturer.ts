import { setTimeout as sleep } from 'node:timers/promises';
import { protectedWindows } from './capture/protectedWindows';
import type { Pixels } from './capture/screen/pixels';
import { encodePng } from './capture/screen/png';
import { ScreenGrabber } from './capture/screen/screenGrabber';
import { grabDrawable, keepCoveredPictures } from './capture/screen/underlay';
import { openWindows } from './capture/screen/windows';
import { screen } from './desktop/screen';
import type { CaptureSource, DesktopCapturer } from './types';
import { openX11, type XConnection } from './x11/connection';

type Size = { width: number; height: number };

/** Until covered windows have drawn themselves whole. */
const REDRAW_MS = 60;

export const desktopCapturer: DesktopCapturer = {
  async getSources({ kind, thumbnail } = {}) {
    const connection = await openX11();
    const grabber = new ScreenGrabber();
    const hidden = thumbnail ? protectedWindows.all() : [];
    try {
      if (thumbnail) {
        await keepCoveredPictures(connection);
        for (const window of hidden) await grabber.protect(window);
        await sleep(REDRAW_MS);
      }
      const picture: Picture = (take) => (thumbnail ? thumbnailOf(take, thumbnail) : '');
      return await Promise.all([
        ...(kind === 'window' ? [] : screens(grabber, picture)),
        ...(kind === 'screen' ? [] : await windows(connection, picture)),
      ]);
    } finally {
      for (const window of hidden) await grabber.unprotect(window);
      connection.X.terminate();
    }
  },
};

/** Answers "" when no thumbnails are wanted. */
type Picture = (take: () => Promise<Pixels>) => Promise<string> | string;

function screens(grabber: ScreenGrabber, picture: Picture): Promise<CaptureSource>[] {
  const displays = screen.getAllDisplays();
  return displays.map(
    async ({ id, physicalBounds }, index): Promise<CaptureSource> => ({
      id: `screen:${id}:0`,
      name: displays.length > 1 ? `Screen ${index + 1}` : 'Entire screen',
      kind: 'screen',
      displayId: id,
      thumbnail: await picture(() => grabber.grab(physicalBounds)),
    }),
  );
}

async function windows(connection: XConnection, picture: Picture): Promise<Promise<CaptureSource>[]> {
  const open = await openWindows(connection);
  return open
    .filter(({ title, popup }) => title && !popup)
    .map(async ({ handle, title }): Promise<CaptureSource> => {
      const { width, height } = await connection.request('GetGeometry', handle);
      return {
        id: `window:${handle}:0`,
        name: title,
        kind: 'window',
        thumbnail: await picture(() => grabDrawable(connection, handle, { x: 0, y: 0, width, height })),
      };
    });
}

async function thumbnailOf(take: () => Promise<Pixels>, box: Size): Promise<string> {
  try {
    const png = await encodePng(shrink(await take(), box));
    return `data:image/png;base64,${png.toString('base64')}`;
  } catch {
    // The window closed meanwhile.
    return '';
  }
}

/** Each new pixel is the mean of the old ones it stands for. */
function shrink(picture: Pixels, box: Size): Pixels {
  const scale = Math.min(1, box.width / picture.width, box.height / picture.height);
  if (scale === 1) return picture;
  const width = Math.max(1, Math.round(picture.width * scale));
  const height = Math.max(1, Math.round(picture.height * scale));
  const data = Buffer.alloc(width * height * 4);
  for (let y = 0; y < height; y++) {
    const top = Math.floor((y * picture.height) / height);
    const bottom = Math.max(top + 1, Math.floor(((y + 1) * picture.height) / height));
    for (let x = 0; x < width; x++) {
      const left = Math.floor((x * picture.width) / width);
      const right = Math.max(left + 1, Math.floor(((x + 1) * picture.width) / width));
      const sum = [0, 0, 0, 0];
      for (let row = top; row < bottom; row++)
        for (let at = (row * picture.width + left) * 4; at < (row * picture.width + right) * 4; at++)
          sum[at & 3]! += picture.data[at]!;
      const count = (bottom - top) * (right - left);
      for (let channel = 0; channel < 4; channel++)
        data[(y * width + x) * 4 + channel] = sum[channel]! / count;
    }
  }
  return { width, height, data };
}
