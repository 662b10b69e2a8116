import { spawn } from 'node:child_process';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { startVirtualDisplay, type VirtualDisplay } from '../../../../scripts/lib/session.mjs';
import type { PhysicalRect } from '../../types';
import { closeX11, connectX11, type XConnection } from '../../x11/connection';
import type { Pixels } from './pixels';
import { encodePng } from './png';
import { ScreenGrabber } from './screenGrabber';

let display: VirtualDisplay;
let connection: XConnection;

beforeAll(async () => {
  display = await startVirtualDisplay({ width: 400, height: 300 });
  process.env.DISPLAY = display.display;
  connection = await connectX11();
});

afterAll(async () => {
  await closeX11();
  await display.stop();
});

/** A window of one colour that the window manager leaves alone. */
async function paintedWindow({ x, y, width, height }: PhysicalRect, backgroundPixel: number) {
  const { X, root, request } = connection;
  const window = X.AllocID();
  X.CreateWindow(window, root, x, y, width, height, 0, 0, 0, 0, { backgroundPixel, overrideRedirect: true });
  X.MapWindow(window);
  await request('GetGeometry', window);
  return window;
}

const colourAt = ({ data, width }: Pixels, x: number, y: number) =>
  data
    .readUIntLE((y * width + x) * 4, 3)
    .toString(16)
    .padStart(6, '0');

it('shows what lies under protected windows instead of them', async () => {
  const grabber = new ScreenGrabber();
  const { X, root } = connection;
  X.ChangeWindowAttributes(root, { backgroundPixel: 0x123456 });
  X.ClearArea(root, 0, 0, 0, 0, 0);
  await paintedWindow({ x: 50, y: 50, width: 200, height: 100 }, 0x00ff00);
  const first = await paintedWindow({ x: 100, y: 100, width: 200, height: 100 }, 0xff0000);
  await grabber.protect(first);
  const second = await paintedWindow({ x: 60, y: 60, width: 50, height: 50 }, 0xff0000);
  await grabber.protect(second);
  const above = await paintedWindow({ x: 90, y: 90, width: 30, height: 30 }, 0x0000ff);

  const picture = await grabber.grab({ x: 40, y: 40, width: 300, height: 200 });
  expect(colourAt(picture, 30, 30)).toBe('00ff00');
  expect(colourAt(picture, 100, 90)).toBe('00ff00');
  expect(colourAt(picture, 230, 150)).toBe('123456');
  expect(colourAt(picture, 60, 60)).toBe('0000ff');

  await grabber.unprotect(first);
  expect(colourAt(await grabber.grab({ x: 0, y: 0, width: 400, height: 300 }), 200, 180)).toBe('ff0000');
  await grabber.unprotect(second);
  connection.X.DestroyWindow(above);
});

it('keeps a program from drawing under an overlay until a frozen picture is taken', async () => {
  const grabber = new ScreenGrabber();
  const area = { x: 0, y: 0, width: 400, height: 300 };
  const program = await paintedWindow(area, 0x00ff00);
  const overlay = await paintedWindow(area, 0xff0000);
  await grabber.protect(overlay);
  await grabber.grab(area);
  connection.X.ClearArea(program, 0, 0, 0, 0, 0);
  await connection.request('GetInputFocus');

  const picture = grabber.grabFrozen(area);
  // Answered after the freeze has begun, and before the patches are asked for.
  await (await connectX11('pictures')).request('GetInputFocus');
  connection.X.ChangeWindowAttributes(program, { backgroundPixel: 0x0000ff });
  connection.X.ClearArea(program, 0, 0, 0, 0, 0);
  expect(colourAt(await picture, 200, 150)).toBe('00ff00');
  await connection.request('GetInputFocus');
  expect(colourAt(await grabber.grab(area), 200, 150)).toBe('0000ff');
  await grabber.unprotect(overlay);
  for (const window of [overlay, program]) connection.X.DestroyWindow(window);
});

it.each([
  ['fails', () => Promise.reject(new Error('No picture'))],
  ['never ends', () => new Promise<Pixels>(() => {})],
])('lets the other programs go on when a frozen grab %s', async (_, grab) => {
  const grabber = new ScreenGrabber();
  vi.spyOn(grabber, 'grab').mockImplementation(grab);
  grabber.grabFrozen({ x: 0, y: 0, width: 400, height: 300 }).catch(() => {});
  // Answered after the freeze has begun.
  await (await connectX11('pictures')).request('GetInputFocus');
  await expect(connection.request('GetInputFocus')).resolves.toBeDefined();
});

it('writes pictures that other programs read the same', async () => {
  await paintedWindow({ x: 0, y: 0, width: 3, height: 2 }, 0x123456);
  await paintedWindow({ x: 1, y: 1, width: 1, height: 1 }, 0xfedcba);
  const png = await encodePng(await new ScreenGrabber().grab({ x: 0, y: 0, width: 3, height: 2 }));
  const { data } = await sharp(png).raw().toBuffer({ resolveWithObject: true });
  expect(data.toString('hex')).toBe(`${'123456'.repeat(4)}fedcba123456`);
});

it('keeps the size asked for where the area leaves the screen', async () => {
  await paintedWindow({ x: 380, y: 280, width: 20, height: 20 }, 0xffffff);
  const picture = await new ScreenGrabber().grab({ x: 390, y: 290, width: 50, height: 40 });
  expect([picture.width, picture.height, picture.data.length]).toEqual([50, 40, 8000]);
  expect(colourAt(picture, 9, 9)).toBe('ffffff');
  expect(colourAt(picture, 10, 10)).toBe('000000');
  await expect(new ScreenGrabber().grab({ x: 400, y: 0, width: 10, height: 10 })).rejects.toThrow(
    'Nothing of this area is on the screen',
  );
});

it('shows the bare desktop under protected windows as the compositor paints it', async () => {
  const compositor = spawn('xcompmgr');
  onTestFinished(() => void compositor.kill());
  const grabber = new ScreenGrabber();
  const overlay = await paintedWindow({ x: 310, y: 10, width: 40, height: 40 }, 0xff0000);
  await grabber.protect(overlay);
  const colours = async () => {
    const picture = await grabber.grab({ x: 310, y: 10, width: 80, height: 40 });
    return [colourAt(picture, 20, 20), colourAt(picture, 60, 20)];
  };
  await expect.poll(colours).toEqual(['808080', '808080']);
  await grabber.unprotect(overlay);
});
