import type { PhysicalRect } from '../../types';
import { secretsIn, withoutSecrets } from '../addressSecrets';
import type { DesktopWindow } from '../screen/windows';
import { ask, type Ref } from './bus';
import { extentsOf } from './extents';
import { type Frame, frameOf } from './frame';
import { toScreen } from './placement';
import { ROLE, rolesOf } from './roles';
import { addressOf, noteOpened } from './sentPasswords';
import { boundsWithin, type ShownText } from './textBounds';
import { toolkitOf } from './toolkit';
import { nameOf } from './tree';
import { visibleControls } from './visibleControls';

interface Page {
  ref: Ref;
  frame: Frame;
  address: string;
}

/** Those that are being asked for: several questions about a window come at once. */
const asked = new Map<number, Promise<Page | null>>();

/** What a browser window shows; null where none tells a page. */
export function pageIn(window: DesktopWindow): Promise<Page | null> {
  const { handle } = window;
  const page = asked.get(handle) ?? findPage(window).finally(() => asked.delete(handle));
  asked.set(handle, page);
  return page;
}

async function findPage(window: DesktopWindow): Promise<Page | null> {
  const frame = await frameOf(window);
  if (!frame || !(await toolkitOf(frame.ref)).hasPages) return null;
  const [ref] = await visibleControls(frame.ref, { roles: [ROLE.documentWeb], limit: 1 });
  const address = ref && (await addressOf(ref));
  if (!address) return null;
  noteOpened(ref, address);
  return { ref, frame, address };
}

/** The address of the page that a browser window shows. */
export async function webAddressOf(window: DesktopWindow): Promise<string | undefined> {
  const page = await pageIn(window);
  return page ? withoutSecrets(page.address) : undefined;
}

/** Where the address bar and the tabs show a password that was sent with the page's address. */
export async function sentPasswordsIn(page: Page): Promise<PhysicalRect[]> {
  if (secretsIn(page.address).length === 0) return [];
  const { placement } = page.frame;
  const places = (await addressesIn(page)).map(async (shown) => {
    const secrets = secretsIn(shown.text);
    const told = await Promise.all(secrets.map((part) => boundsWithin(shown, part, placement)));
    // Chromium tells no places in its address bar.
    const isTold = told.every((places) => places.length > 0);
    return isTold ? told.flat() : [toScreen(placement, await extentsOf(shown.control))];
  });
  return (await Promise.all(places)).flat();
}

/** Where the window shows the address of its page. */
export async function addressPlacesIn(window: DesktopWindow): Promise<PhysicalRect[]> {
  const page = await pageIn(window);
  const shown = page ? await addressesIn(page) : [];
  return Promise.all(
    shown.map(async ({ control }) => toScreen(page!.frame.placement, await extentsOf(control))),
  );
}

/** The address bar, and the tab of a page without a title. */
async function addressesIn({ ref, frame, address }: Page): Promise<ShownText[]> {
  const { host } = new URL(address);
  const roles = [...rolesOf('Edit'), ROLE.pageTab];
  const controls = await visibleControls(frame.ref, { roles, without: ref });
  const shown = controls.map(async (control): Promise<ShownText> => {
    const text = await ask<string>(control, 'Text.GetText', 'ii', 0, -1).catch(() => '');
    return text ? { control, text, start: 0 } : { control, text: await nameOf(control), start: null };
  });
  return (await Promise.all(shown)).filter(({ text }) => text.includes(host));
}
