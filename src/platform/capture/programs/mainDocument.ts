import { centerOf } from '../rects';
import type { Ref } from './bus';
import { busMap } from './busMaps';
import { extentsOf, isShown } from './extents';
import { rolesOf } from './roles';
import { toolkitOf } from './toolkit';
import { visibleControls } from './visibleControls';

const documentByFrame = busMap<Ref>();

/**
 * The document in the middle of a window whose toolbars take too long to walk; null in its dialogs and in other
 * programs.
 */
export async function mainDocumentOf(frame: Ref, timeoutMs: number): Promise<Ref | null> {
  if (!(await toolkitOf(frame)).hasSlowToolbars) return null;
  const key = frame.join(' ');
  const known = documentByFrame.get(key);
  if (known && (await isShown(known).catch(() => false))) return known;
  const near = { ...centerOf(await extentsOf(frame)), width: 1, height: 1 };
  const [found] = await visibleControls(frame, { roles: rolesOf('Document'), near, limit: 1, timeoutMs });
  if (found) documentByFrame.set(key, found);
  return found ?? null;
}
