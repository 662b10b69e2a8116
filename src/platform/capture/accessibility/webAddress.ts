import { withoutSecrets } from '../addressSecrets';
import type { DesktopWindow } from '../screen/windows';
import { frameOf } from './element';
import { ROLE } from './roles';
import { isBrowser } from './tree';
import { visibleControls } from './visibleControls';
import { addressOf } from './webPage';

/** The address of the page that a browser window shows. */
export async function webAddressOf(window: DesktopWindow): Promise<string | undefined> {
  const frame = await frameOf({ ...window, popup: undefined });
  if (!frame || !(await isBrowser(frame.ref))) return undefined;
  const [page] = await visibleControls(frame.ref, { roles: [ROLE.documentWeb], limit: 1 });
  if (!page) return undefined;
  const address = await addressOf(page);
  return address ? withoutSecrets(address) : undefined;
}
