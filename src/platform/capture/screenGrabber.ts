import type { PhysicalRect } from '../types';
import { connectX11, openX11, type XConnection } from '../x11/connection';
import { blankPixels, drawPixels, type Pixels } from './pixels';
import { intersect } from './rects';
import { coveredParts, grabDrawable, keepCoveredPictures, pictureWithout, type Shape } from './underlay';

/** Takes pictures of the screen in which the protected windows do not appear. */
export class ScreenGrabber {
  private readonly hidden = new Set<number>();
  private keeping: Promise<XConnection> | null = null;
  private shape: Promise<Shape> | null = null;

  async protect(window: number): Promise<void> {
    this.hidden.add(window);
    this.keeping ??= openX11().then(async (connection) => {
      await keepCoveredPictures(connection);
      return connection;
    });
    await this.keeping;
  }

  async unprotect(window: number): Promise<void> {
    this.hidden.delete(window);
    if (this.hidden.size > 0) return;
    const keeping = this.keeping;
    this.keeping = null;
    (await keeping)?.X.terminate();
  }

  async grab(area: PhysicalRect): Promise<Pixels> {
    const connection = await connectX11('pictures');
    this.shape ??= connection.extension('shape');
    const [{ width, height }, shape] = await Promise.all([
      connection.request<{ width: number; height: number }>('GetGeometry', connection.root),
      this.shape,
    ]);
    const onScreen = intersect(area, { x: 0, y: 0, width, height });
    if (!onScreen) throw new Error('Nothing of this area is on the screen');
    const hidden = new Set(this.hidden);
    // The server answers in this order, so no overlay can move between the two looks.
    const asked = Promise.all([...hidden].map((window) => coveredParts(connection, shape, window)));
    const screen = await grabDrawable(connection, connection.root, onScreen);
    const covered = (await asked).flat().flatMap((part) => intersect(part, onScreen) ?? []);
    const patches = await Promise.all(covered.map((part) => pictureWithout(connection, hidden, part)));
    const whole = onScreen.width === area.width && onScreen.height === area.height;
    const picture = whole ? screen : blankPixels(area.width, area.height);
    if (!whole) drawPixels(picture, screen, onScreen.x - area.x, onScreen.y - area.y);
    for (const [index, patch] of patches.entries()) {
      drawPixels(picture, patch, covered[index]!.x - area.x, covered[index]!.y - area.y);
    }
    return picture;
  }
}
