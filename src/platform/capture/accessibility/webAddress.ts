import { ask } from './bus';
import { type Frame, isBrowser } from './element';
import { ROLE } from './roles';
import { visibleControls } from './tree';

/** The address of the page that a browser window shows. */
export async function webAddressOf({ ref }: Frame): Promise<string | undefined> {
  if (!(await isBrowser(ref))) return undefined;
  const [page] = await visibleControls(ref, { roles: [ROLE.documentWeb] }, 1);
  if (!page) return undefined;
  const about = await ask<Record<string, string>>(page, 'Document.GetAttributes');
  return about.URI || about.DocURL || undefined;
}
