import type { PhysicalPoint } from '../../types';
import type { XConnection } from '../../x11/connection';

/**
 * Window managers put each program's window into a frame of their own. "Top level" is the child of the root
 * window, "client" the program's window in it.
 */

interface Tree {
  parent: number;
  children: number[];
}

const INPUT_OUTPUT = 1;
const VIEWABLE = 2;
const DEEPEST_CLIENT = 3;

/** Whether a window is drawn: it is mapped, and does not only take input. */
export async function isDrawn({ request }: XConnection, window: number): Promise<boolean> {
  const { klass, mapState } = await request<{ klass: number; mapState: number }>(
    'GetWindowAttributes',
    window,
  );
  return klass === INPUT_OUTPUT && mapState === VIEWABLE;
}

/** The top-level window that takes a click at this point, or null above the bare desktop. */
export async function topLevelAt(
  { request, root }: XConnection,
  { x, y }: PhysicalPoint,
): Promise<number | null> {
  const { child } = await request<{ child: number }>('TranslateCoordinates', root, root, x, y);
  return child || null;
}

export async function topLevelOf({ request, root }: XConnection, window: number): Promise<number> {
  let top = window;
  for (;;) {
    const { parent } = await request<Tree>('QueryTree', top);
    if (parent === root || !parent) return top;
    top = parent;
  }
}

/** Null for menus, tool tips and other windows that the window manager leaves alone. */
export async function clientIn(connection: XConnection, topLevel: number): Promise<number | null> {
  const state = await connection.atom('WM_STATE');
  const isClient = async (window: number) => {
    const { type } = await connection.request<{ type: number }>('GetProperty', 0, window, state, 0, 0, 0);
    return type !== 0;
  };
  let level = [topLevel];
  for (let depth = 0; depth < DEEPEST_CLIENT && level.length > 0; depth++) {
    const found = (await Promise.all(level.map(isClient))).indexOf(true);
    if (found >= 0) return level[found]!;
    const trees = await Promise.all(level.map((window) => connection.request<Tree>('QueryTree', window)));
    level = trees.flatMap((tree) => tree.children);
  }
  return null;
}
