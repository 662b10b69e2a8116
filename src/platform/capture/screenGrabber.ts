import type { PhysicalRect } from '../types';
import { connectX11, openX11, type XConnection } from '../x11/connection';
import { blankPixels, drawPixels, type Pixels } from './pixels';
import { intersect, joinNeighbours } from './rects';
import { coveredParts, grabDrawable, keepCoveredPictures, pictureWithout, type Shape } from './underlay';

/** Round corners make a window's shape many thin rows; each patch costs several questions. */
const FEW_PIXELS = 1000;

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
    const patching = asked.then((parts) =>
      Promise.all(
        joinNeighbours(parts.flat(), FEW_PIXELS)
          .flatMap((part) => intersect(part, onScreen) ?? [])
          .map(async (part) => ({ part, pixels: await pictureWithout(connection, hidden, part) })),
      ),
    );
    const [screen, patches] = await Promise.all([
      grabDrawable(connection, connection.root, onScreen),
      patching,
    ]);
    const whole = onScreen.width === area.width && onScreen.height === area.height;
    const picture = whole ? screen : blankPixels(area.width, area.height);
    if (!whole) drawPixels(picture, screen, onScreen.x - area.x, onScreen.y - area.y);
    for (const { part, pixels } of patches) drawPixels(picture, pixels, part.x - area.x, part.y - area.y);
    return picture;
  }
}
