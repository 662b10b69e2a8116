import { existsSync } from 'node:fs';
import { join, win32 } from 'node:path';
import { PlainError } from '../errors';

const MAX_LENGTH = 100;
/** File systems count bytes: 255 for a name, with its extension and what makes it unique. */
const MAX_BYTES = 200;
const DEVICE_NAME = /^(?:con|prn|aux|nul|com\d|lpt\d)$/i;

/** A name, without extension, that every system takes. */
export function safeFileName(name: string): string {
  const plain = name.replace(/[\\/:*?"<>|\0-\x1f]+/g, ' ').replace(/\s+/g, ' ');
  const safe = withoutEnd(cut(withoutEnd(plain))) || 'Guide';
  return isDeviceName(safe) ? `_${safe}` : safe;
}

/** Windows gives files of these names to devices, whatever their extension. */
export function isDeviceName(name: string): boolean {
  return DEVICE_NAME.test(name.split('.')[0]!.trim());
}

/** Some systems drop dots and spaces at the end by themselves. */
function withoutEnd(name: string): string {
  return name.replace(/[. ]+$/, '').trim();
}

function cut(name: string): string {
  let kept = '';
  for (const character of name) {
    const longer = kept + character;
    if (longer.length > MAX_LENGTH || Buffer.byteLength(longer) > MAX_BYTES) break;
    kept = longer;
  }
  return kept;
}

/** A path from a page, as a path below some folder. Whatever leads elsewhere on any system is refused. */
export function safeRelative(path: string): string {
  const parts = win32.normalize(path).split('\\').filter(Boolean);
  if (path === '' || win32.isAbsolute(path) || /^[a-z]:/i.test(path) || parts.includes('..'))
    throw new PlainError(`Invalid file name in export: ${path}`);
  return join(...parts);
}

/** The first of "base.ext", "base (2).ext", "base (3).ext" … that does not exist. */
export function uniquePath(dir: string, base: string, ext: string): string {
  let path = join(dir, base + ext);
  for (let count = 2; existsSync(path); count += 1) path = join(dir, `${base} (${count})${ext}`);
  return path;
}
