import { connectX11, type XConnection } from '../x11/connection';
import { matching } from './matching';
import { isOwnProcess } from './processes';
import { findInWindow } from './programs/search';
import { centerOf } from './rects';
import { type DesktopWindow, openWindows, windowOf } from './screen/windows';
import { clientIn, topLevelAt } from './screen/windowTree';
import type { NativeElement } from './types';
import { within } from './within';

/** Controls that a person can see on the screen just now, the topmost window's first. */
export async function findElements(
  label: string,
  controlType: string,
  limit: number,
  timeoutMs: number,
): Promise<NativeElement[]> {
  const connection = await connectX11();
  const windows = (await openWindows(connection)).filter((window) => !isOwnProcess(window.pid));
  const found: NativeElement[][] = windows.map(() => []);
  const searches = windows.map(async (window, index) => {
    const elements = await findInWindow(window, label, controlType, timeoutMs);
    found[index] = await matching(elements, (element) => isUncovered(connection, window, element));
  });
  // A program that hangs must not hide what the others answered.
  await within(timeoutMs, Promise.allSettled(searches), null);
  return found.flat().slice(0, limit);
}

/** Overlays stand over what they point out. The window manager leaves them alone, unlike the application's window. */
async function isUncovered(
  connection: XConnection,
  window: DesktopWindow,
  { bounds }: NativeElement,
): Promise<boolean> {
  const topLevel = await topLevelAt(connection, centerOf(bounds));
  if (!topLevel) return false;
  const top = await windowOf(connection, topLevel);
  return top.handle === window.handle || (isOwnProcess(top.pid) && !(await clientIn(connection, topLevel)));
}
