// File dialogs through the XDG desktop portal's FileChooser, on D-Bus.
import { randomUUID } from 'node:crypto';
import { fileURLToPath } from 'node:url';
import type { Variant } from 'dbus-next';
import { dbus } from '../dbus';
import { callBus, onBusSignal, ownBusName } from '../sessionBus';
import type { AppWindow } from '../types';
import { windowIdOf } from './windowId';

const PORTAL = { destination: 'org.freedesktop.portal.Desktop', path: '/org/freedesktop/portal/desktop' };
const CHOOSER = 'org.freedesktop.portal.FileChooser';
const MISSING = ['ServiceUnknown', 'UnknownInterface', 'UnknownMethod', 'InvalidArgs'].map(
  (name) => `org.freedesktop.DBus.Error.${name}`,
);

interface PortalAnswer {
  paths: string[];
  /** The name of the filter that was chosen at the end. */
  filter?: string;
}

/** Shows one of the desktop's own file dialogs. Answers null when the person cancelled. */
export async function askPortal(
  dialog: 'OpenFile' | 'SaveFile' | 'SaveFiles',
  owner: AppWindow | null,
  title: string,
  options: Record<string, Variant>,
): Promise<PortalAnswer | null> {
  const token = randomUUID().replaceAll('-', '');
  const sender = (await ownBusName()).slice(1).replaceAll('.', '_');
  const id = owner?.isVisible() && windowIdOf(owner);

  let settle = (_response: unknown[] | null) => {};
  const response = new Promise<unknown[] | null>((resolve) => {
    settle = resolve;
  });
  const stop = await onBusSignal(`${PORTAL.path}/request/${sender}/${token}`, 'Response', settle);
  // A dialog whose program has ended is never answered.
  const stopWatching = await onBusSignal(
    '/org/freedesktop/DBus',
    'NameOwnerChanged',
    ([name, , successor]) => {
      if (name === PORTAL.destination && !successor) settle(null);
    },
  );
  try {
    await callBus({
      ...PORTAL,
      interface: CHOOSER,
      member: dialog,
      signature: 'ssa{sv}',
      body: [
        id ? `x11:${id.toString(16)}` : '',
        title,
        { ...options, handle_token: new dbus.Variant('s', token) },
      ],
    });
    return chosenIn(await response);
  } catch (error) {
    throw explained(error);
  } finally {
    stop();
    stopWatching();
  }
}

function chosenIn(response: unknown[] | null): PortalAnswer | null {
  const [code, results] = response ?? [];
  if (code !== 0) return null;
  const { uris, current_filter } = results as Record<string, Variant>;
  return { paths: (uris?.value ?? []).map(pathOf), filter: current_filter?.value[0] };
}

/** Names on disk are bytes, but every path in here is a text. */
function pathOf(uri: string): string {
  try {
    return fileURLToPath(uri);
  } catch {
    const names = uri
      .replace(/(?:%[\da-f]{2})+/gi, (bytes) => `${Buffer.from(bytes.replaceAll('%', ''), 'hex')}`)
      .split('/');
    const name = names.find((part) => part.includes('\uFFFD')) ?? names.at(-1);
    throw new Error(`“${name}” can’t be used, because its name isn’t valid UTF-8. Rename it and try again.`);
  }
}

/** Since version 4 every dialog starts in the folder it is given. */
export async function portalVersion(): Promise<number> {
  try {
    const [version] = await callBus<[Variant<number>]>({
      ...PORTAL,
      interface: 'org.freedesktop.DBus.Properties',
      member: 'Get',
      signature: 'ss',
      body: [CHOOSER, 'version'],
    });
    return version.value;
  } catch (error) {
    throw explained(error);
  }
}

function explained(error: unknown): unknown {
  if (!MISSING.includes((error as { type?: string }).type ?? '')) return error;
  return new Error(
    'File dialogs need the desktop’s portal. Install the package “xdg-desktop-portal-gtk” or the one of your desktop.',
  );
}
