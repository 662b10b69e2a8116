import { withoutSecrets } from '../addressSecrets';
import type { DesktopWindow } from '../screen/windows';
import { ask, type Ref } from './bus';
import { frameOf } from './frame';
import { ROLE } from './roles';
import { toolkitOf } from './toolkit';
import { visibleControls } from './visibleControls';

/** The address of the page that a browser window shows. */
export async function webAddressOf(window: DesktopWindow): Promise<string | undefined> {
  const frame = await frameOf(window);
  const address = frame && (await addressIn(frame.ref));
  return address ? withoutSecrets(address) : undefined;
}

/** The same with its secrets. */
export async function addressIn(frame: Ref): Promise<string | undefined> {
  if (!(await toolkitOf(frame)).hasPages) return undefined;
  const [page] = await visibleControls(frame, { roles: [ROLE.documentWeb], limit: 1 });
  const about = page && (await ask<Record<string, string>>(page, 'Document.GetAttributes'));
  return about?.URI || about?.DocURL;
}
