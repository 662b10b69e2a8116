import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { basename, dirname, extname, isAbsolute, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import dbus, { type Variant } from 'dbus-next';
import { getPath } from '../paths';
import { callBus, onBusSignal, ownBusName } from '../sessionBus';
import type { AppWindow, FileFilter, OpenDialogOptions, SaveDialogOptions } from '../types';
import { showMessageBox } from './messageBox';
import { windowIdOf } from './windowId';

const GLOB = 0;
const MISSING = ['org.freedesktop.DBus.Error.ServiceUnknown', 'org.freedesktop.DBus.Error.UnknownInterface'];

export async function showOpenDialog(
  owner: AppWindow | null,
  {
    title = '',
    buttonLabel,
    defaultPath,
    filters = [],
    directory = false,
    multiple = false,
  }: OpenDialogOptions,
): Promise<string[] | null> {
  const answer = await ask('OpenFile', owner, title, {
    ...common(buttonLabel, filters),
    multiple: new dbus.Variant('b', multiple),
    directory: new dbus.Variant('b', directory),
    ...(defaultPath && { current_folder: pathBytes(defaultPath) }),
  });
  return answer?.paths ?? null;
}

export async function showSaveDialog(
  owner: AppWindow | null,
  { title = '', buttonLabel, defaultPath, filters = [] }: SaveDialogOptions,
): Promise<string | null> {
  const proposed = isAbsolute(defaultPath) ? defaultPath : join(getPath('documents'), defaultPath);
  const answer = await ask('SaveFile', owner, title, {
    ...common(buttonLabel, filters),
    current_name: new dbus.Variant('s', basename(defaultPath)),
    current_folder: pathBytes(dirname(proposed)),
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
export function globFor(extension: string): string {
  const letters = extension.replace(
    /[a-z]/gi,
    (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`,
  );
  return `*.${letters}`;
}

function pathBytes(path: string): Variant {
  return new dbus.Variant('ay', Buffer.from(`${path}\0`));
}

interface Answer {
  paths: string[];
  /** The name of the filter that was chosen at the end. */
  filter?: string;
}

/** The desktop's own file dialogs. Answers null when the person cancelled. */
async function ask(
  member: string,
  owner: AppWindow | null,
  title: string,
  options: Record<string, Variant>,
): Promise<Answer | null> {
  const token = randomUUID().replaceAll('-', '');
  const sender = (await ownBusName()).slice(1).replaceAll('.', '_');
  const request = `/org/freedesktop/portal/desktop/request/${sender}/${token}`;
  const id = owner?.isVisible() && windowIdOf(owner);

  let settle = (_answer: Answer | null) => {};
  const answer = new Promise<Answer | null>((resolve) => {
    settle = resolve;
  });
  const stop = await onBusSignal(request, 'Response', ([code, results]) => {
    const { uris, current_filter } = results as Record<string, Variant>;
    settle(code === 0 ? { paths: uris!.value.map(fileURLToPath), filter: current_filter?.value[0] } : null);
  });
  try {
    await callBus({
      destination: 'org.freedesktop.portal.Desktop',
      path: '/org/freedesktop/portal/desktop',
      interface: 'org.freedesktop.portal.FileChooser',
      member,
      signature: 'ssa{sv}',
      body: [
        id ? `x11:${id.toString(16)}` : '',
        title,
        { ...options, handle_token: new dbus.Variant('s', token) },
      ],
    });
    return await answer;
  } catch (error) {
    if (!MISSING.includes((error as { type?: string }).type ?? '')) throw error;
    throw new Error(
      'File dialogs need the desktop’s portal. Install the package “xdg-desktop-portal-gtk” or the one of your desktop.',
    );
  } finally {
    stop();
  }
}
