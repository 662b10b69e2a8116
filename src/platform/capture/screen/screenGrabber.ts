// Screen grabs with X11's GetImage.
import type { PhysicalRect } from '../../types';
import { connectX11, openX11, type XConnection } from '../../x11/connection';
import { intersect, joinNeighbours } from '../rects';
import { within } from '../within';
import { blankPixels, drawPixels, type Pixels } from './pixels';
import { coveredParts, grabDrawable, keepCoveredPictures, pictureWithout, type Shape } from './underlay';

/** Round corners make a window's shape many thin rows; each patch costs several questions. */
const FEW_PIXELS = 1000;
/** The whole desktop stands still during a frozen grab, so one that is slow or stuck goes on unfrozen. */
const MOST_FROZEN_MS = 1000;

/** Takes pictures of the screen in which the protected windows do not appear. */
export class ScreenGrabber {
  private readonly hidden = new Set<number>();
  private keeping: Promise<XConnection> | null = null;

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

  /** Connects to what a picture needs, so that the first one need not wait. */
  async prepare(): Promise<void> {
    const connection = await connectX11('pictures');
    await connection.extension('shape');
  }

  async grab(area: PhysicalRect): Promise<Pixels> {
    // Nothing is asked before the picture: a window that was clicked may be gone the next moment.
    const picture = await this.picture(area).catch(() => null);
    if (picture) return picture;
    // The server gives no picture of an area that leaves the screen.
    const { request, root } = await connectX11('pictures');
    const { width, height } = await request<{ width: number; height: number }>('GetGeometry', root);
    const onScreen = intersect(area, { x: 0, y: 0, width, height });
    if (!onScreen) throw new Error('Nothing of this area is on the screen');
    const whole = blankPixels(area.width, area.height);
    drawPixels(whole, await this.picture(onScreen), onScreen.x - area.x, onScreen.y - area.y);
    return whole;
  }

  /**
   * As `grab`, while no other program can draw. What lies under overlays is fetched last, and would else show the
   * program's answer to a click.
   */
  async grabFrozen(area: PhysicalRect): Promise<Pixels> {
    const { X } = await connectX11('pictures');
    X.GrabServer();
    const picture = this.grab(area);
    try {
      await within(MOST_FROZEN_MS, picture, null);
    } finally {
      X.UngrabServer();
    }
    return picture;
  }

  private async picture(area: PhysicalRect): Promise<Pixels> {
    const connection = await connectX11('pictures');
    const shape = await connection.extension<Shape>('shape');
    const hidden = new Set(this.hidden);
    // The server answers in this order, so no overlay can move between the two looks.
    const asked = Promise.all([...hidden].map((window) => coveredParts(connection, shape, window)));
    const patching = asked.then((parts) =>
      Promise.all(
        joinNeighbours(parts.flat(), FEW_PIXELS)
          .flatMap((part) => intersect(part, area) ?? [])
          .map(async (part) => ({ part, pixels: await pictureWithout(connection, hidden, part) })),
      ),
    );
    const [picture, patches] = await Promise.all([grabDrawable(connection, connection.root, area), patching]);
    for (const { part, pixels } of patches) drawPixels(picture, pixels, part.x - area.x, part.y - area.y);
    return picture;
  }
}
