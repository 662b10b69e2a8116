import { existsSync } from 'node:fs';
import { basename, dirname, extname, isAbsolute, join } from 'node:path';
import type { Variant } from 'dbus-next';
import { dbus } from '../dbus';
import { getPath } from '../paths';
import type { AppWindow, FileFilter, OpenDialogOptions, SaveDialogOptions } from '../types';
import { askPortal, portalVersion } from './filePortal';
import { showMessageBox } from './messageBox';

const GLOB = 0;

export async function showOpenDialog(
  owner: AppWindow | null,
  options: OpenDialogOptions,
): Promise<string[] | null> {
  const { title = '', buttonLabel, defaultPath, filters = [], multiple = false } = options;
  const { directory = false } = options;
  const start = startFolder(defaultPath ?? getPath('documents'));
  if (directory && (await portalVersion()) < 4) return chooseWhereToSave(owner, title, buttonLabel, start);
  const answer = await askPortal('OpenFile', owner, title, {
    ...common(buttonLabel, filters),
    multiple: new dbus.Variant('b', multiple),
    directory: new dbus.Variant('b', directory),
    ...((defaultPath || directory) && { current_folder: start }),
  });
  return answer?.paths ?? null;
}

/** Older portals start only the dialogs for saving in a given folder. */
async function chooseWhereToSave(
  owner: AppWindow | null,
  title: string,
  buttonLabel = 'Select',
  start: Variant,
): Promise<string[] | null> {
  const answer = await askPortal('SaveFiles', owner, title, {
    ...common(buttonLabel, []),
    current_folder: start,
    files: new dbus.Variant('aay', [Buffer.from('file\0')]),
  });
  return answer?.paths.map(dirname) ?? null;
}

export async function showSaveDialog(
  owner: AppWindow | null,
  { title = '', buttonLabel, defaultPath, filters = [] }: SaveDialogOptions,
): Promise<string | null> {
  const proposed = isAbsolute(defaultPath) ? defaultPath : join(getPath('documents'), defaultPath);
  const answer = await askPortal('SaveFile', owner, title, {
    ...common(buttonLabel, filters),
    current_name: new dbus.Variant('s', basename(defaultPath)),
    current_folder: startFolder(dirname(proposed)),
  });
  const [path] = answer?.paths ?? [];
  if (!path) return null;
  const { extensions }: Pick<FileFilter, 'extensions'> = filters.find(
    ({ name }) => name === answer?.filter,
  ) ??
    filters[0] ?? { extensions: [] };
  if (!extensions[0] || extensions.includes(extname(path).slice(1).toLowerCase())) return path;

  // The desktop asked about the name as it was typed.
  const whole = `${path}.${extensions[0]}`;
  if (!existsSync(whole) || (await mayReplace(owner, whole))) return whole;
  return showSaveDialog(owner, { title, buttonLabel, defaultPath: whole, filters });
}

async function mayReplace(owner: AppWindow | null, path: string): Promise<boolean> {
  const answer = await showMessageBox(owner, {
    type: 'question',
    title: 'Replace file',
    message: `“${basename(path)}” already exists. Replace it?`,
    buttons: ['Replace', 'Cancel'],
  });
  return answer === 0;
}

function common(buttonLabel: string | undefined, filters: FileFilter[]): Record<string, Variant> {
  const rules = filters.map(({ name, extensions }) => [name, extensions.map((one) => [GLOB, globFor(one)])]);
  return {
    ...(buttonLabel && { accept_label: new dbus.Variant('s', buttonLabel) }),
    ...(rules.length > 0 && { filters: new dbus.Variant('a(sa(us))', rules) }),
  };
}

/** Names in capitals match too: "*.[pP][nN][gG]". */
function globFor(extension: string): string {
  const letters = extension.replace(
    /[a-z]/gi,
    (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`,
  );
  return `*.${letters}`;
}

/** The folder itself, or the nearest one around it that exists. */
function startFolder(path: string): Variant {
  let folder = path;
  while (!existsSync(folder)) folder = dirname(folder);
  return new dbus.Variant('ay', Buffer.from(`${folder}\0`));
}
