// LibreOffice's toolbars take a thousand calls to walk, so on a busy machine a search that begins at the window runs
// out of time before it has read the document.
import { centerOf } from '../rects';
import type { Ref } from './bus';
import { extentsOf, isShown } from './extents';
import { rolesOf } from './roles';
import { isLibreOffice } from './tree';
import { visibleControls } from './visibleControls';

const documentByFrame = new Map<string, Ref>();

/** The document in the middle of a LibreOffice window; null in its dialogs and in other programs. */
export async function mainDocumentOf(frame: Ref, timeoutMs: number): Promise<Ref | null> {
  if (!(await isLibreOffice(frame))) return null;
  const key = frame.join(' ');
  const known = documentByFrame.get(key);
  if (known && (await isShown(known).catch(() => false))) return known;
  const at = centerOf(await extentsOf(frame));
  const [found] = await visibleControls(frame, { roles: rolesOf('Document'), at, limit: 1, timeoutMs });
  if (found) documentByFrame.set(key, found);
  return found ?? null;
}
