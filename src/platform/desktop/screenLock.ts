import { callBus } from '../sessionBus';

const GNOME = 'org.gnome.ScreenSaver';

/** Whether GNOME has locked the screen; false on other desktops. */
export async function isScreenLocked(): Promise<boolean> {
  const call = { destination: GNOME, path: '/org/gnome/ScreenSaver', interface: GNOME, member: 'GetActive' };
  const [isActive] = await callBus<[boolean]>(call).catch(() => [false]);
  return isActive === true;
}
