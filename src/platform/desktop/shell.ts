import { spawn } from 'node:child_process';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { callBus } from '../sessionBus';
import type { Shell } from '../types';

/** Some desktops keep the opener running as long as the program it started. */
const OPENED_MS = 3000;

const FAILURES: Record<number, string> = {
  2: 'The file no longer exists',
  3: 'No program on this computer can open it',
};

export const shell: Shell = {
  async openExternal(url) {
    const failure = await open(new URL(url).href);
    if (failure) throw new Error(failure);
  },

  openPath: (path) => open(path),

  async showItemInFolder(path) {
    try {
      await callBus({
        destination: 'org.freedesktop.FileManager1',
        path: '/org/freedesktop/FileManager1',
        interface: 'org.freedesktop.FileManager1',
        member: 'ShowItems',
        signature: 'ass',
        body: [[pathToFileURL(path).href], ''],
      });
      return '';
    } catch {
      // Not every file manager can select a file.
      return open(dirname(path));
    }
  },
};

/** Opens an address or an absolute path with its own program; answers what went wrong, or "". */
function open(target: string): Promise<string> {
  return new Promise((resolve) => {
    const opener = spawn('xdg-open', [target], { stdio: 'ignore', detached: true });
    opener.on('error', () => resolve('Opening files needs “xdg-open”. Install the package “xdg-utils”.'));
    opener.on('exit', (code) => resolve(code ? (FAILURES[code] ?? 'It could not be opened') : ''));
    setTimeout(() => resolve(''), OPENED_MS).unref();
    opener.unref();
  });
}
