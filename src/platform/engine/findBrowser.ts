import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Distributions start these through scripts that add their own flags and a shell's time. */
const programs = ['/usr/lib/chromium/chromium', '/usr/lib/chromium-browser/chromium-browser'];

const commands = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'brave-browser',
  'vivaldi-stable',
];

export function findBrowser(): string {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  const candidates = [
    process.env.VANTORELLE_BROWSER,
    ...programs,
    ...commands.flatMap((command) => folders.map((folder) => join(folder, command))),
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
