import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, isAbsolute, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { PathName } from './types';

/** The folder of package.json: the project tree, or the installed application. */
const root = (() => {
  let folder = dirname(fileURLToPath(import.meta.url));
  while (!existsSync(join(folder, 'package.json')) && dirname(folder) !== folder) folder = dirname(folder);
  return folder;
})();

export const manifest: { name: string; productName: string; version: string } = JSON.parse(
  readFileSync(join(root, 'package.json'), 'utf8'),
);

/** An installed copy carries no sources. */
export const isPackaged = !existsSync(join(root, 'src'));

/** One of the desktop's base folders; relative values of the variable do not count. */
export function xdgFolder(variable: string, fallback: string): string {
  const value = process.env[variable];
  return value && isAbsolute(value) ? value : join(homedir(), fallback);
}

/** The Documents folder as the desktop's own settings name it. */
function documentsFolder(): string {
  try {
    const settings = readFileSync(join(xdgFolder('XDG_CONFIG_HOME', '.config'), 'user-dirs.dirs'), 'utf8');
    const value = /^XDG_DOCUMENTS_DIR="(.*)"$/m.exec(settings)?.[1]?.replace(/\\(.)/g, '$1');
    const folder = value?.replace(/^\$HOME/, homedir());
    if (folder && isAbsolute(folder)) return folder;
  } catch {
    // Not every desktop keeps this file.
  }
  return join(homedir(), 'Documents');
}

let userData: string | null = null;

export function getPath(name: PathName): string {
  switch (name) {
    case 'userData':
      return userData ?? join(getPath('appData'), manifest.productName);
    case 'appData':
      return xdgFolder('XDG_CONFIG_HOME', '.config');
    case 'documents':
      return documentsFolder();
    case 'resources':
      return join(root, 'resources');
    case 'app':
      return root;
  }
}

export function setUserData(path: string): void {
  userData = path;
}
