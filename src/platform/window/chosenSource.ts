import { boundsOf } from '../capture/screen/windows';
import { topLevelOf } from '../capture/screen/windowTree';
import { screen } from '../desktop/screen';
import type { PhysicalRect } from '../types';
import { openMirror } from './mirror';

const AUTOMATIC = 0;
const VIEWABLE = 2;

let mirror: { owner: object; close(): void } | null = null;

/** Sees to it that the engine's next capture takes this source; answers what the engine has to look for. */
export async function chooseSource(owner: object, sourceId: string): Promise<'screen' | 'window'> {
  mirror?.close();
  mirror = null;
  const [kind, id] = sourceId.split(':');
  if (kind === 'window') {
    mirror = { owner, close: await mirrorWindow(Number(id)) };
    return 'window';
  }
  const displays = screen.getAllDisplays();
  const display = displays.find((one) => one.id === id);
  if (!display) throw new Error('This screen is switched off');
  if (displays.length === 1) return 'screen';
  mirror = { owner, close: await mirrorScreen(display.physicalBounds) };
  return 'window';
}

/** The page's capture is over, or the page is gone. */
export function endCapture(owner: object): void {
  if (mirror?.owner !== owner) return;
  mirror.close();
  mirror = null;
}

/** Among several displays Chromium always takes the first. */
function mirrorScreen(area: PhysicalRect) {
  return openMirror(async ({ root, screen }) => ({
    drawable: root,
    depth: screen.root_depth,
    origin: { x: 0, y: 0 },
    area,
    shown: true,
  }));
}

/**
 * Chromium finds a window by its title, and hangs over one that changes its title or is minimised. The mirror
 * shows the window with its frame: the same bounds that the capture module reports with a click.
 */
function mirrorWindow(client: number) {
  let redirected = 0;
  return openMirror(async (connection) => {
    const topLevel = await topLevelOf(connection, client);
    if (topLevel !== redirected) {
      // The server then keeps its picture whole, also where other windows cover it.
      (await connection.extension('composite')).RedirectWindow(topLevel, AUTOMATIC);
      redirected = topLevel;
    }
    const [area, { depth, xPos, yPos, borderWidth }, { mapState }] = await Promise.all([
      boundsOf(connection, topLevel, client),
      connection.request('GetGeometry', topLevel),
      connection.request('GetWindowAttributes', client),
    ]);
    const origin = { x: xPos + borderWidth, y: yPos + borderWidth };
    return { drawable: topLevel, depth, origin, area, shown: mapState === VIEWABLE };
  });
}
