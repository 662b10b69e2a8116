import type { PhysicalPoint, PhysicalRect } from '../types';
import type { XConnection } from '../x11/connection';
import { readCardinals, readProperty } from '../x11/properties';
import { processName } from './processes';
import type { NativeWindow } from './types';
import { clientIn, topLevelAt, topLevelOf } from './windowTree';

export interface DesktopWindow extends NativeWindow {
  pid: number;
  /** Where a menu or a list that belongs to the window stands, when that is what was asked about. */
  popup?: PhysicalRect;
}

async function boundsOf(connection: XConnection, topLevel: number, client: number): Promise<PhysicalRect> {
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
  if (!topLevel) return null;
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
