import { app, shell } from '@platform';
import { PlainError } from './errors';
import { isSafeToOpen, openLink } from './security';

/** What the core hands to the rest of the computer. */

export function openExternal(address: string): Promise<void> {
  return openLink(address, shell.openExternal);
}

/** Shows a file or folder in the file manager. */
export async function reveal(path: string): Promise<void> {
  if (!isSafeToOpen(path)) throw new PlainError('Dovra only shows files and folders it made.');
  return succeed(shell.showItemInFolder(path));
}

/** Opens a file or folder with the program that the system has for it. */
export async function openDocument(path: string): Promise<void> {
  if (!isSafeToOpen(path)) throw new PlainError('Dovra only opens documents and folders it made.');
  return openOwn(path);
}

/** The same for what the application itself names, not a page. */
export function openOwn(path: string): Promise<void> {
  return succeed(shell.openPath(path));
}

async function succeed(attempt: Promise<string>): Promise<void> {
  const failure = await attempt;
  if (failure) throw new PlainError(failure);
}

/** Ends this run and starts the next one, which takes none of this run's arguments. */
export function restart(): void {
  if (process.env.VANTORELLE_NO_RELAUNCH !== '1') app.relaunch();
  app.quit();
}
