// Other programs' windows, from the EWMH and ICCCM properties of X11.

import type { PhysicalPoint, PhysicalRect } from '../../types';
import type { XConnection } from '../../x11/connection';
import { readCardinals, readProperty } from '../../x11/properties';
import { withoutSecrets } from '../addressSecrets';
import { matching } from '../matching';
import { processName } from '../processes';
import type { NativeWindow } from '../types';
import { clientIn, isDrawn, topLevelAt, topLevelOf } from './windowTree';

export interface DesktopWindow extends NativeWindow {
  pid: number;
  /** Where a menu or a list that belongs to the window stands, when that is what was asked about. */
  popup?: PhysicalRect;
}

export function toNativeWindow({ handle, title, processName, bounds }: DesktopWindow): NativeWindow {
  return { handle, title: withoutSecrets(title), processName, bounds };
}

export async function boundsOf(
  connection: XConnection,
  topLevel: number,
  client: number,
): Promise<PhysicalRect> {
  const [at, [left = 0, right = 0, top = 0, bottom = 0]] = await Promise.all([
    connection.request('GetGeometry', topLevel),
    // Programs that draw their own frame draw its shadow into the window too.
    readCardinals(connection, client, '_GTK_FRAME_EXTENTS'),
  ]);
  return {
    x: at.xPos + left,
    y: at.yPos + top,
    width: at.width + 2 * at.borderWidth - left - right,
    height: at.height + 2 * at.borderWidth - top - bottom,
  };
}

async function describe(connection: XConnection, client: number, topLevel: number): Promise<DesktopWindow> {
  const [title, oldTitle, [pid = 0], bounds] = await Promise.all([
    readProperty(connection, client, '_NET_WM_NAME'),
    readProperty(connection, client, 'WM_NAME'),
    readCardinals(connection, client, '_NET_WM_PID'),
    boundsOf(connection, topLevel, client),
  ]);
  return {
    handle: client,
    title: title.toString('utf8') || oldTitle.toString('latin1'),
    processName: processName(pid),
    pid,
    bounds,
  };
}

export async function activeWindow(connection: XConnection): Promise<DesktopWindow | null> {
  const [client] = await readCardinals(connection, connection.root, '_NET_ACTIVE_WINDOW');
  if (!client) return null;
  return describe(connection, client, await topLevelOf(connection, client));
}

/** The window that a click at this point goes to; for a menu the window it belongs to. */
export async function windowAt(connection: XConnection, point: PhysicalPoint): Promise<DesktopWindow | null> {
  const topLevel = await topLevelAt(connection, point);
  return topLevel ? windowOf(connection, topLevel) : null;
}

/** A program's window by its handle; null when it is gone. */
export async function windowByHandle(connection: XConnection, handle: number): Promise<DesktopWindow | null> {
  try {
    return await describe(connection, handle, await topLevelOf(connection, handle));
  } catch {
    return null;
  }
}

/** Every window on the screen, menus too, the topmost first. */
export async function openWindows(connection: XConnection): Promise<DesktopWindow[]> {
  const { children } = await connection.request<{ children: number[] }>('QueryTree', connection.root);
  const shown = await matching(children, (window) => isShown(connection, window).catch(() => false));
  const topLevels = shown.reverse();
  const windows = await Promise.all(topLevels.map((one) => windowOf(connection, one).catch(() => null)));
  return windows.filter((window) => window !== null);
}

/** Where menus and other windows lie over a window, apart from these. */
export async function coversOver(
  connection: XConnection,
  { handle }: DesktopWindow,
  these: ReadonlySet<number>,
): Promise<PhysicalRect[]> {
  const open = await openWindows(connection);
  const own = open.findIndex((one) => one.handle === handle && !one.popup);
  const above = open.slice(0, Math.max(0, own)).filter((one) => !these.has(one.handle));
  return above.map(({ popup, bounds }) => popup ?? bounds);
}

const FURNITURE = ['_NET_WM_WINDOW_TYPE_DOCK', '_NET_WM_WINDOW_TYPE_DESKTOP'];

/** The topmost window that people work in, apart from these. */
export async function windowBehind(
  connection: XConnection,
  these: ReadonlySet<number>,
): Promise<DesktopWindow | null> {
  const furniture = await Promise.all(FURNITURE.map(connection.atom));
  for (const window of await openWindows(connection)) {
    const [type = 0] = await readCardinals(connection, window.handle, '_NET_WM_WINDOW_TYPE');
    if (!these.has(window.handle) && !furniture.includes(type)) return window;
  }
  return null;
}

async function isShown(connection: XConnection, window: number): Promise<boolean> {
  const [drawn, at] = await Promise.all([
    isDrawn(connection, window),
    connection.request('GetGeometry', window),
  ]);
  // Programs keep tiny windows beside the screen for their own ends.
  const isBeside = at.xPos + at.width <= 0 || at.yPos + at.height <= 0;
  return drawn && !isBeside && at.xPos < connection.screen.pixel_width;
}

/** That of a top-level window; for a menu the window it belongs to. */
export async function windowOf(connection: XConnection, topLevel: number): Promise<DesktopWindow> {
  const client = await clientIn(connection, topLevel);
  if (client) return describe(connection, client, topLevel);
  const popup = await describe(connection, topLevel, topLevel);
  const owner = await ownerOf(connection, popup);
  return owner ? { ...owner, popup: popup.bounds } : popup;
}

async function ownerOf(connection: XConnection, popup: DesktopWindow): Promise<DesktopWindow | null> {
  const [owner] = await readCardinals(connection, popup.handle, 'WM_TRANSIENT_FOR');
  if (owner && owner !== connection.root) {
    const topLevel = await topLevelOf(connection, owner);
    const client = await clientIn(connection, topLevel);
    if (client) return describe(connection, client, topLevel);
  }
  const active = await activeWindow(connection);
  return active && (active.pid === popup.pid || !popup.pid) ? active : null;
}
