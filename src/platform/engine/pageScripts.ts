import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { getPath } from '../paths';

/** The layer's own scripts for the inside of pages, as the build made them. */
const built = (name: string) =>
  readFileSync(join(getPath('app'), 'out', 'platform', name, 'index.js'), 'utf8');

let scripts: { bridge: string; page: string } | null = null;

export function pageScripts(): { bridge: string; page: string } {
  scripts ??= { bridge: built('bridge'), page: built('page') };
  return scripts;
}
