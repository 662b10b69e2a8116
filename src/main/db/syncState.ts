import type { SyncState } from '@shared/cloud/sync';
import type { Db } from './database';

/*
 * A synced guide was last in step with one revision of its cloud guide. What the next sync pass does depends on whether the
 * cloud has a newer revision, and on what happened to the guide here since:
 *
 * - `inStep`: nothing. A newer revision replaces it.
 * - `followed`: only what can always be done again, such as linked copies that followed their set. A newer revision
 *   replaces it; without one, it is sent.
 * - `edited`: somebody changed it, so it is sent. With a newer revision it is a conflict, for the person to settle, unless
 *   both show the same or the newer one has only followed.
 * - `sent`: it was uploaded, but the answer is missing. If a newer revision is that upload, the guide is in step with it;
 *   otherwise it counts as edited.
 * - `unrelated`: it came from the cloud's history, or was linked to its cloud guide again, so it was not made of that
 *   revision. It counts as edited, but any newer revision that shows something else is a conflict.
 * - `restored`: the whole library came back from a backup. It counts as edited, or sync would take the restore back. If the
 *   cloud has no newer revision, it is again what it was in the backup.
 *
 * Where a guide may differ from the very revision that it is linked to, its revision is stored one too low. So that one counts
 * as newer, and the next pass compares the two.
 */

/** The time is the guide's change time at that moment. Once it has another one, the guide is edited. */
export type LocalState =
  { is: 'inStep' | 'followed' | 'sent'; time: string } | { is: 'edited' | 'unrelated' | 'restored' };

/** How each begins in the column `local_updated_at`. The time follows, or what the column held in the backup. */
const MARKS = {
  inStep: '',
  followed: 'followed ',
  edited: 'edited',
  sent: 'sent ',
  unrelated: '',
  restored: 'restored ',
};

export const writeState = (state: LocalState): string =>
  MARKS[state.is] + ('time' in state ? state.time : '');

export function readState(text: string, updatedAt: string): LocalState {
  // Any difference counts: after the clock was set back, a newer edit has an earlier time.
  for (const is of ['inStep', 'followed'] as const)
    if (text === MARKS[is] + updatedAt) return { is, time: updatedAt };
  if (text.startsWith(MARKS.sent)) return { is: 'sent', time: text.slice(MARKS.sent.length) };
  if (text.startsWith(MARKS.restored)) return { is: 'restored' };
  return { is: text ? 'edited' : 'unrelated' };
}

export function stateOf(link: { revision: number; local: LocalState }, cloudRevision: number): SyncState {
  const { is } = link.local;
  if (cloudRevision > link.revision) return is === 'inStep' || is === 'followed' ? 'cloud' : 'conflict';
  return is === 'inStep' ? 'synced' : 'local';
}

const NOTE = 'UPDATE guide_sync SET local_updated_at = ? WHERE guide_id = ? AND local_updated_at';

/** Lets a change of what is not synced, such as the guide's approval record, pass for none. */
export function keepInStep(db: Db, guideId: string, before: string, after: string): void {
  db.prepare(`${NOTE} = ?`).run(after, guideId, before);
}

function noteFollowed(db: Db, guideId: string, before: string, after: string): void {
  const { followed } = MARKS;
  db.prepare(`${NOTE} IN (?, ?)`).run(followed + after, guideId, before, followed + before);
}

const changeTime = (db: Db, guideId: string) =>
  db.prepare('SELECT updated_at FROM guides WHERE id = ?').pluck().get(guideId) as string;

/** Makes a change that can always be done again. One that `isUnsent` is no reason to send the guide. */
export function following<T>(db: Db, guideId: string, change: () => T, isUnsent = false): T {
  const before = changeTime(db, guideId);
  const result = change();
  const after = changeTime(db, guideId);
  if (isUnsent) keepInStep(db, guideId, before, after);
  if (after !== before) noteFollowed(db, guideId, before, after);
  return result;
}

/** Has the next pass send a guide that was in step: it has blurs or signatures that the cloud lacks. */
export function noteUnsent(db: Db, guideId: string): void {
  const time = changeTime(db, guideId);
  noteFollowed(db, guideId, time, time);
}

export function markRestored(library: Db): void {
  library
    .prepare(
      `UPDATE guide_sync SET local_updated_at = @mark || local_updated_at WHERE local_updated_at NOT LIKE @mark || '%'`,
    )
    .run({ mark: MARKS.restored });
}

export function unmarkRestored(db: Db, guideId: string): void {
  db.prepare(
    "UPDATE guide_sync SET local_updated_at = replace(local_updated_at, ?, '') WHERE guide_id = ?",
  ).run(MARKS.restored, guideId);
}
