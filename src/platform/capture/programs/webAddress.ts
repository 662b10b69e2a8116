import { withoutSecrets } from '../addressSecrets';
import type { DesktopWindow } from '../screen/windows';
import { ask } from './bus';
import { frameOf } from './frame';
import { ROLE } from './roles';
import { toolkitOf } from './toolkit';
import { visibleControls } from './visibleControls';

/** The address of the page that a browser window shows. */
export async function webAddressOf(window: DesktopWindow): Promise<string | undefined> {
  const frame = await frameOf(window);
  if (!frame || !(await toolkitOf(frame.ref)).hasPages) return undefined;
  const [page] = await visibleControls(frame.ref, { roles: [ROLE.documentWeb], limit: 1 });
  if (!page) return undefined;
  const about = await ask<Record<string, string>>(page, 'Document.GetAttributes');
  const address = about.URI || about.DocURL;
  return address ? withoutSecrets(address) : undefined;
}
