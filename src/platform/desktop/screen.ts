// Displays, from X11's RandR extension.
import type { DipPoint, DipRect, Display, PhysicalRect, Screen } from '../types';
import { askExtension } from '../x11/ask';
import { connectX11, type XConnection } from '../x11/connection';
import { readCardinals, readProperty } from '../x11/properties';
import { watchRootProperty } from '../x11/rootEvents';

let displays: Display[] = [];
let scaleFactor = 1;

/** Reads the displays and keeps them current; from then on nearly everything here answers at once. */
export async function openScreen(): Promise<void> {
  const connection = await connectX11();
  const { X, root } = connection;
  const randr = await connection.extension('randr');
  // Pages keep the scale they started with, so a new one counts from the next run.
  scaleFactor = await readScaleFactor(connection);
  const read = async () => {
    displays = await readDisplays(connection, randr);
  };
  const refresh = () => void read().catch(() => {});
  randr.SelectInput(root, randr.NotifyMask.ScreenChange);
  X.on('event', ({ name }) => {
    if (name === 'RRScreenChangeNotify') refresh();
  });
  await watchRootProperty(connection, '_NET_WORKAREA', refresh);
  await read();
}

/** Physical pixels for one device-independent pixel; on X11 the same on every display. */
export async function readScaleFactor(connection: XConnection): Promise<number> {
  const resources = await readProperty(connection, connection.root, 'RESOURCE_MANAGER');
  const dpi = Number(/^Xft\.dpi:\s*([\d.]+)/m.exec(resources.toString('latin1'))?.[1] ?? 96);
  return Math.max(1, dpi / 96);
}

// biome-ignore lint/suspicious/noExplicitAny: the extension of the `x11` package has no types
async function readDisplays(connection: XConnection, randr: any): Promise<Display[]> {
  const { root } = connection;
  const ask = <T>(name: string, ...args: unknown[]) => askExtension<T>(randr, name, ...args);
  const [{ outputs, config_timestamp: time }, primary, workArea] = await Promise.all([
    ask<{ outputs: number[]; config_timestamp: number }>('GetScreenResourcesCurrent', root),
    ask<number>('GetOutputPrimary', root),
    readCardinals(connection, root, '_NET_WORKAREA'),
  ]);
  const lit: { output: number; name: string; crtc: number; bounds: PhysicalRect }[] = [];
  for (const output of outputs) {
    const { crtc, name } = await ask<{ crtc: number; name: string }>('GetOutputInfo', output, time);
    // Two outputs that show the same picture are one display.
    if (!crtc || lit.some((other) => other.crtc === crtc)) continue;
    const { x, y, width, height } = await ask<PhysicalRect>('GetCrtcInfo', crtc, time);
    lit.push({ output, name, crtc, bounds: { x, y, width, height } });
  }
  const first = lit.find(({ output }) => output === primary) ?? lit[0];
  return lit.map((one) => ({
    id: one.name,
    primary: one === first,
    scaleFactor,
    bounds: screen.physicalToDip(one.bounds),
    workArea: screen.physicalToDip(workAreaOf(one.bounds, workArea)),
    physicalBounds: one.bounds,
  }));
}

/** Window managers tell one work area for all displays together. */
function workAreaOf(bounds: PhysicalRect, [x, y, width, height]: number[]): PhysicalRect {
  if (x === undefined || y === undefined || !width || !height) return bounds;
  const left = Math.max(bounds.x, x);
  const top = Math.max(bounds.y, y);
  const right = Math.min(bounds.x + bounds.width, x + width);
  const bottom = Math.min(bounds.y + bounds.height, y + height);
  return right > left && bottom > top
    ? { x: left, y: top, width: right - left, height: bottom - top }
    : bounds;
}

function distance(point: DipPoint, box: DipRect): number {
  const dx = Math.max(box.x - point.x, 0, point.x - (box.x + box.width - 1));
  const dy = Math.max(box.y - point.y, 0, point.y - (box.y + box.height - 1));
  return Math.hypot(dx, dy);
}

export const screen: Screen = {
  getAllDisplays: () => displays,
  getPrimaryDisplay: () => displays.find((display) => display.primary)!,
  getDisplayNearestPoint: (point) =>
    displays.reduce((near, next) =>
      distance(point, next.bounds) < distance(point, near.bounds) ? next : near,
    ),
  getCursorScreenPoint: async () => {
    const { request, root } = await connectX11();
    const { rootX, rootY } = await request('QueryPointer', root);
    return { x: rootX / scaleFactor, y: rootY / scaleFactor };
  },
  physicalToDip: ({ x, y, width, height }) => ({
    x: x / scaleFactor,
    y: y / scaleFactor,
    width: width / scaleFactor,
    height: height / scaleFactor,
  }),
  dipToPhysical: ({ x, y, width, height }) => ({
    x: Math.round(x * scaleFactor),
    y: Math.round(y * scaleFactor),
    width: Math.round(width * scaleFactor),
    height: Math.round(height * scaleFactor),
  }),
};
