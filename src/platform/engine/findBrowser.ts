import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';
import browsers from './browsers.json';

export function findBrowser(): string {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  const candidates = [
    process.env.VANTORELLE_BROWSER,
    // Distributions start these through scripts that add their own flags and a shell's time.
    ...browsers.programs,
    ...browsers.commands.flatMap((command) => folders.map((folder) => join(folder, command))),
  ];
  const found = candidates.find((path) => path && isProgram(path));
  if (!found) throw new Error('No Chromium-family browser was found. Install the package "chromium".');
  return found;
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
