import { withoutSecrets } from '../addressSecrets';
import type { DesktopWindow } from '../windows';
import { ask } from './bus';
import { frameOf } from './element';
import { ROLE } from './roles';
import { isBrowser } from './tree';
import { visibleControls } from './visibleControls';

/** The address of the page that a browser window shows. */
export async function webAddressOf(window: DesktopWindow): Promise<string | undefined> {
  const frame = await frameOf({ ...window, popup: undefined });
  if (!frame || !(await isBrowser(frame.ref))) return undefined;
  const [page] = await visibleControls(frame.ref, { roles: [ROLE.documentWeb], limit: 1 });
  if (!page) return undefined;
  const about = await ask<Record<string, string>>(page, 'Document.GetAttributes');
  const address = about.URI || about.DocURL;
  return address ? withoutSecrets(address) : undefined;
}
