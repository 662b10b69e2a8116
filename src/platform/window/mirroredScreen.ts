// Mirroring with X11's Composite, XFixes and RENDER extensions.
import type { PhysicalRect } from '../types';
import { askExtension } from '../x11/ask';
import { openX11 } from '../x11/connection';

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

/**
 * A window, off the screen, that shows one display with its pointer. The engine can capture a window of our
 * choice, but among several displays it always takes the first.
 */
export async function mirrorScreen(area: PhysicalRect): Promise<{ window: number; stop(): void }> {
  // Everything made here goes with its connection.
  const connection = await openX11();
  const { X, root, atom, extension } = connection;
  const [composite, fixes, render, state] = await Promise.all([
    extension('composite'),
    extension('fixes'),
    extension('render'),
    atom('WM_STATE'),
  ]);
  const { width, height } = area;
  const window = X.AllocID();
  X.CreateWindow(window, root, OFF_SCREEN, OFF_SCREEN, width, height, 0, 0, 0, 0, { overrideRedirect: 1 });
  // Without a state it would not count as a program's window.
  X.ChangeProperty(0, window, state, state, 32, [NORMAL_STATE, 0]);
  composite.RedirectWindow(window, AUTOMATIC);
  X.MapWindow(window);
  const copy = X.AllocID();
  X.CreateGC(copy, window, { subwindowMode: INCLUDE_INFERIORS, graphicsExposures: 0 });
  const canvas = X.AllocID();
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

  const drawFrame = async () => {
    X.CopyArea(root, window, copy, area.x, area.y, 0, 0, width, height);
    const cursor = await askExtension<CursorImage>(fixes, 'GetCursorImage');
    const [x, y] = [cursor.x - cursor.xhot - area.x, cursor.y - cursor.yhot - area.y];
    const size = [cursor.width, cursor.height];
    render.Composite(render.PictOp.Over, pictureOf(cursor), 0, canvas, 0, 0, 0, 0, x, y, ...size);
  };
  const timer = setInterval(() => drawFrame().catch(() => {}), FRAME_MS);
  await drawFrame();
  return {
    window,
    stop() {
      clearInterval(timer);
      X.terminate();
    },
  };
}
