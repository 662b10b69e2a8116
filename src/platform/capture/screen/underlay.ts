import { covers } from '@shared/rects';
import type { PhysicalRect } from '../../types';
import { askExtension } from '../../x11/ask';
import { hasCompositor } from '../../x11/compositor';
import type { XConnection } from '../../x11/connection';
import { readCardinals } from '../../x11/properties';
import { intersect } from '../rects';
import { blankPixels, blendPixels, drawPixels, type Pixels } from './pixels';
import { isDrawn, topLevelOf } from './windowTree';

/**
 * Pictures of the screen without the application's own overlays. X11 cannot keep a window out of a grab,
 * so the overlays' places are filled with what the windows beneath them show. For that the server has to
 * keep every window's picture whole, also where it is covered: see `keepCoveredPictures`.
 */

const BOUNDING = 0;
const AUTOMATIC = 0;
const MANUAL = 1;
const PARENT_RELATIVE = 1;
const Z_PIXMAP = 2;
const ALL_PLANES = 0xffffffff;
const PLAIN_GROUND = Buffer.from([0x80, 0x80, 0x80, 0xff]);

interface Geometry {
  depth: number;
  xPos: number;
  yPos: number;
  width: number;
  height: number;
  borderWidth: number;
}

/** The extension of the `x11` package, which has no types. */
export type Shape = unknown;

interface Layer {
  window: number;
  depth: number;
  bounds: PhysicalRect;
}

/** Holds for as long as the connection is open. */
export async function keepCoveredPictures(connection: XConnection): Promise<void> {
  const composite = await connection.extension('composite');
  composite.RedirectSubwindows(connection.root, AUTOMATIC);
}

/** The parts of the screen that a window covers just now. */
export async function coveredParts(
  connection: XConnection,
  shape: Shape,
  window: number,
): Promise<PhysicalRect[]> {
  try {
    const [drawn, { destX, destY }, { rectangles }] = await Promise.all([
      isDrawn(connection, window),
      connection.request<{ destX: number; destY: number }>(
        'TranslateCoordinates',
        window,
        connection.root,
        0,
        0,
      ),
      askExtension<{ rectangles: [number, number, number, number][] }>(
        shape,
        'GetRectangles',
        window,
        BOUNDING,
      ),
    ]);
    if (!drawn) return [];
    return rectangles.map(([x, y, width, height]) => ({ x: x + destX, y: y + destY, width, height }));
  } catch {
    // The window closed meanwhile.
    return [];
  }
}

export function grabDrawable(
  connection: XConnection,
  drawable: number,
  { x, y, width, height }: PhysicalRect,
): Promise<Pixels> {
  return connection
    .request<{ data: Buffer }>('GetImage', Z_PIXMAP, drawable, x, y, width, height, ALL_PLANES)
    .then(({ data }) => ({ width, height, data }));
}

/** What this part of the screen would show without the given windows. */
export async function pictureWithout(
  connection: XConnection,
  hidden: ReadonlySet<number>,
  area: PhysicalRect,
): Promise<Pixels> {
  const layers = await layersIn(connection, hidden, area);
  const composited = await hasCompositor(connection);
  const seeThrough = (layer: Layer) => composited && layer.depth === 32;
  const opaque = layers.findLastIndex((layer) => !seeThrough(layer) && covers(layer.bounds, area));
  const ground = composited ? compositedGround : background;
  const picture = opaque < 0 ? await ground(connection, area) : blankPixels(area.width, area.height);
  const visible = layers.slice(Math.max(0, opaque)).flatMap((layer) => {
    const part = intersect(layer.bounds, area);
    return part ? [{ layer, part }] : [];
  });
  const pictures = await Promise.all(
    visible.map(({ layer, part }) =>
      grabDrawable(connection, layer.window, {
        ...part,
        x: part.x - layer.bounds.x,
        y: part.y - layer.bounds.y,
      }).catch(() => null),
    ),
  );
  for (const [index, { layer, part }] of visible.entries()) {
    const pixels = pictures[index];
    if (!pixels) continue;
    const draw = seeThrough(layer) ? blendPixels : drawPixels;
    draw(picture, pixels, part.x - area.x, part.y - area.y);
  }
  return picture;
}

/** Windows that stand in the area, lowest first. */
async function layersIn(
  connection: XConnection,
  hidden: ReadonlySet<number>,
  area: PhysicalRect,
): Promise<Layer[]> {
  const { request, root } = connection;
  const frames = new Set(
    await Promise.all([...hidden].map((window) => topLevelOf(connection, window).catch(() => window))),
  );
  const { children } = await request<{ children: number[] }>('QueryTree', root);
  const layers = await Promise.all(
    children
      .filter((window) => !frames.has(window))
      .map(async (window): Promise<Layer | null> => {
        try {
          const [drawn, at] = await Promise.all([
            isDrawn(connection, window),
            request<Geometry>('GetGeometry', window),
          ]);
          if (!drawn) return null;
          const { xPos: x, yPos: y, width, height, borderWidth, depth } = at;
          const bounds = { x: x + borderWidth, y: y + borderWidth, width, height };
          return intersect(bounds, area) && { window, depth, bounds };
        } catch {
          return null;
        }
      }),
  );
  return layers.filter((layer) => layer !== null);
}

/**
 * What the desktop shows where no window stands: a window that takes its ground from the desktop, and is drawn
 * aside instead of on the screen, has just this.
 */
async function background(connection: XConnection, area: PhysicalRect): Promise<Pixels> {
  const { X, root } = connection;
  const { x, y, width, height } = area;
  const composite = await connection.extension('composite');
  const window = X.AllocID();
  X.CreateWindow(window, root, x, y, width, height, 0, 0, 0, 0, {
    backgroundPixmap: PARENT_RELATIVE,
    overrideRedirect: true,
  });
  composite.RedirectWindow(window, MANUAL);
  X.MapWindow(window);
  try {
    return await grabDrawable(connection, window, { x: 0, y: 0, width, height });
  } catch {
    return blankPixels(width, height);
  } finally {
    X.DestroyWindow(window);
  }
}

/** Compositors paint the ground by themselves: the wallpaper, or else this grey. */
async function compositedGround(connection: XConnection, area: PhysicalRect): Promise<Pixels> {
  const { width, height } = area;
  const [wallpaper] = await readCardinals(connection, connection.root, '_XROOTPMAP_ID');
  const picture = wallpaper ? await grabDrawable(connection, wallpaper, area).catch(() => null) : null;
  return picture ?? { width, height, data: Buffer.alloc(width * height * 4, PLAIN_GROUND) };
}
