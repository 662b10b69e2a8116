// Off-screen copies of a display or a window, made with X11's Composite, XFixes and RENDER extensions.
import type { PhysicalRect } from '../types';
import { askExtension } from '../x11/ask';
import { openX11, type XConnection } from '../x11/connection';

/** Chromium captures the window of this title without asking the person. */
export const OFFERED_TITLE = 'window-offered-for-capture';

const OFF_SCREEN = -20000;
const FRAME_MS = 33;
const INCLUDE_INFERIORS = 1;
const AUTOMATIC = 0;
const NORMAL_STATE = 1;
const Z_PIXMAP = 2;
const ARGB = 32;

interface CursorImage {
  x: number;
  y: number;
  xhot: number;
  yhot: number;
  width: number;
  height: number;
  cursorSerial: number;
  cursorImage: Buffer;
}

/** Where a mirror's picture is to be found just now. */
export interface Original {
  drawable: number;
  depth: number;
  /** The drawable's top left corner on the screen. */
  origin: { x: number; y: number };
  /** The part of the screen that it stands for. */
  area: PhysicalRect;
  /** While false, the mirror keeps its last picture. */
  shown: boolean;
}

/**
 * Offers Chromium's next capture a window that shows the original, pointer included. `locate` is asked before every
 * frame; when it fails the mirror closes, and the capture ends with it. Returns what closes the mirror.
 */
export async function openMirror(
  locate: (connection: XConnection) => Promise<Original>,
): Promise<() => void> {
  // Everything made here goes with its connection.
  const connection = await openX11();
  let timer: NodeJS.Timeout | undefined;
  let closed = false;
  const close = () => {
    if (closed) return;
    closed = true;
    clearTimeout(timer);
    connection.X.terminate();
  };
  try {
    const draw = await createWindow(connection, (await locate(connection)).area);
    const frame = async () => {
      const due = performance.now() + FRAME_MS;
      await draw(await locate(connection));
      if (!closed) timer = setTimeout(() => frame().catch(close), due - performance.now());
    };
    await frame();
    return close;
  } catch (error) {
    close();
    throw error;
  }
}

/** Returns what draws one frame into the new window. */
async function createWindow(connection: XConnection, { width, height }: PhysicalRect) {
  const { X, root, atom, extension } = connection;
  const [composite, fixes, render, state] = await Promise.all([
    extension('composite'),
    extension('fixes'),
    extension('render'),
    atom('WM_STATE'),
  ]);
  const [window, canvas, source] = [X.AllocID(), X.AllocID(), X.AllocID()];
  X.CreateWindow(window, root, OFF_SCREEN, OFF_SCREEN, width, height, 0, 0, 0, 0, {
    overrideRedirect: 1,
    backgroundPixel: 0,
  });
  // Without a state it would not count as a program's window.
  X.ChangeProperty(0, window, state, state, 32, [NORMAL_STATE, 0]);
  X.ChangeProperty(0, window, X.atoms.WM_NAME, X.atoms.STRING, 8, OFFERED_TITLE);
  composite.RedirectWindow(window, AUTOMATIC);
  X.MapWindow(window);
  render.CreatePicture(canvas, window, render.rgb24);

  let drawn = { serial: 0, picture: 0 };
  const pictureOf = ({ cursorSerial, width, height, cursorImage }: CursorImage): number => {
    if (cursorSerial === drawn.serial) return drawn.picture;
    if (drawn.picture) render.FreePicture(drawn.picture);
    const [pixmap, paint, picture] = [X.AllocID(), X.AllocID(), X.AllocID()];
    X.CreatePixmap(pixmap, root, ARGB, width, height);
    X.CreateGC(paint, pixmap, {});
    X.PutImage(Z_PIXMAP, pixmap, paint, width, height, 0, 0, 0, ARGB, cursorImage);
    render.CreatePicture(picture, pixmap, render.rgba32);
    X.FreeGC(paint);
    X.FreePixmap(pixmap);
    drawn = { serial: cursorSerial, picture };
    return picture;
  };

  let size = { width, height };
  return async ({ drawable, depth, origin, area, shown }: Original): Promise<void> => {
    // Asked first, so that picture and pointer reach the server together and the pointer doesn't flicker.
    const cursor = await askExtension<CursorImage>(fixes, 'GetCursorImage');
    if (!shown) return;
    if (area.width !== size.width || area.height !== size.height)
      X.ResizeWindow(window, area.width, area.height);
    size = area;
    const pointer = pictureOf(cursor);
    const format = depth === ARGB ? render.rgba32 : render.rgb24;
    render.CreatePicture(source, drawable, format, { subwindowMode: INCLUDE_INFERIORS });
    const from = [area.x - origin.x, area.y - origin.y];
    render.Composite(render.PictOp.Src, source, 0, canvas, ...from, 0, 0, 0, 0, area.width, area.height);
    const to = [cursor.x - cursor.xhot - area.x, cursor.y - cursor.yhot - area.y];
    render.Composite(render.PictOp.Over, pointer, 0, canvas, 0, 0, 0, 0, ...to, cursor.width, cursor.height);
    render.FreePicture(source);
  };
}
