import type { SyncState } from '@shared/cloud/sync';
import type { Guide } from '@shared/records';
import { type Db, nowIso } from '../db/database';
import { PlainError } from '../errors';

/** A synced guide: the cloud guide it belongs to, and where both stood when they were last in step. */
export interface SyncLink {
  guideId: string;
  cloudId: string;
  revision: number;
  /** Empty marks the guide as changed here, and so does an upload that is not known to have ended. */
  localUpdatedAt: string;
  syncedAt: string;
  /** Where the cloud guide was last seen; empty while that is not known. */
  account: string;
  /** The guide's title and change time now. */
  title: string;
  updatedAt: string;
  isReusable: 0 | 1;
}

export function stateOf(link: SyncLink, cloudRevision: number): SyncState {
  // Any difference counts: after the clock was set back, a newer edit has an earlier time.
  const here = link.updatedAt !== link.localUpdatedAt;
  const isEdited = here && !hasFollowed(link);
  if (cloudRevision > link.revision) return isEdited ? 'conflict' : 'cloud';
  return here ? 'local' : 'synced';
}

const SELECT = `
  SELECT guide_id AS guideId, cloud_id AS cloudId, revision, local_updated_at AS localUpdatedAt,
         synced_at AS syncedAt, account, title, updated_at AS updatedAt,
         iif(json_valid(settings), settings ->> '$.reusable', 0) IS 1 AS isReusable
  FROM guide_sync JOIN guides ON guides.id = guide_id`;

const SENT = 'sent ';

/** Before the change time of a guide that was in step until linked copies followed their set, or it their hiding. */
const FOLLOWED = 'followed ';

/** Before what this column held in the backup, as long as newer revisions wait for the person. */
const RESTORED = 'restored ';

/** Whether the guide changed only as it does on every computer. */
export const hasFollowed = ({ localUpdatedAt, updatedAt }: SyncLink): boolean =>
  localUpdatedAt === FOLLOWED + updatedAt;

/** The change time of the guide in an upload whose end is not known. */
export function sentTime({ localUpdatedAt }: SyncLink): string | null {
  return localUpdatedAt.startsWith(SENT) ? localUpdatedAt.slice(SENT.length) : null;
}

export class SyncLinks {
  constructor(
    private readonly db: Db,
    private readonly account: () => string,
  ) {}

  all(): SyncLink[] {
    return this.db.prepare(`${SELECT} ORDER BY guide_sync.rowid`).all() as SyncLink[];
  }

  get(guideId: string): SyncLink | undefined {
    return this.db.prepare(`${SELECT} WHERE guide_id = ?`).get(guideId) as SyncLink | undefined;
  }

  ofCloudGuide(cloudId: string): SyncLink | undefined {
    return this.db.prepare(`${SELECT} WHERE cloud_id = ? COLLATE NOCASE`).get(cloudId) as
      | SyncLink
      | undefined;
  }

  /** Of any guide, linked or not. */
  guide(guideId: string): Pick<SyncLink, 'title' | 'updatedAt'> | undefined {
    return this.db.prepare('SELECT title, updated_at AS updatedAt FROM guides WHERE id = ?').get(guideId) as
      | SyncLink
      | undefined;
  }

  changeTime(guideId: string): string {
    const guide = this.guide(guideId);
    if (!guide) throw new PlainError('This guide no longer exists');
    return guide.updatedAt;
  }

  /**
   * Does nothing for a guide that was deleted meanwhile. A cloud guide stays in its account: the person may have
   * changed to another one during the transfer. `edited` is the last revision that somebody edited, if that is another one.
   */
  saveLink(
    guideId: string,
    cloudId: string,
    revision: number,
    localUpdatedAt: string,
    edited = revision,
  ): void {
    this.db.prepare('DELETE FROM guide_sync WHERE cloud_id = ? AND guide_id IS NULL').run(cloudId);
    this.db
      .prepare(
        `INSERT INTO guide_sync (guide_id, cloud_id, revision, local_updated_at, synced_at, account)
         SELECT id, @cloudId, @revision, @localUpdatedAt, @now, @account FROM guides WHERE id = @guideId
         ON CONFLICT (guide_id) DO UPDATE
         SET cloud_id = @cloudId, revision = @revision, local_updated_at = @localUpdatedAt, synced_at = @now,
             account = iif(cloud_id = @cloudId, account, @account)`,
      )
      .run({ guideId, cloudId, revision, localUpdatedAt, now: nowIso(), account: this.account() });
    this.db
      .prepare(
        `INSERT OR REPLACE INTO common_revisions (guide_id, cloud_id, revision, content)
         SELECT id, @cloudId, @revision, @edited FROM guides WHERE id = @guideId`,
      )
      .run({ guideId, cloudId, revision, edited });
  }

  /** The last revision that somebody edited, up to the one that the guide was last in step with. */
  editedRevision(link: SyncLink): number {
    const edited = this.db
      .prepare('SELECT content FROM common_revisions WHERE guide_id = @guideId AND revision = @revision')
      .pluck()
      .get(link);
    // Earlier versions kept the whole revision there.
    return typeof edited === 'number' ? edited : link.revision;
  }

  /**
   * Guides of earlier libraries that the account's list lacks are another one's. In one statement: each change by itself
   * would wait for the disk.
   */
  sawIn(account: string, cloudIds: Iterable<string>): void {
    this.db
      .prepare(
        `WITH listed AS (SELECT value FROM json_each(@ids))
         UPDATE guide_sync SET account = iif(cloud_id IN listed, @account, 'another')
         WHERE iif(cloud_id IN listed, account <> @account, account = '')`,
      )
      .run({ account, ids: JSON.stringify([...cloudIds]) });
  }

  /** For a guide that the cloud has no newer revision of: later ones come in by themselves again. */
  unmarkRestored({ guideId, localUpdatedAt }: SyncLink): void {
    if (localUpdatedAt.startsWith(RESTORED))
      this.db
        .prepare('UPDATE guide_sync SET local_updated_at = ? WHERE guide_id = ?')
        .run(localUpdatedAt.slice(RESTORED.length), guideId);
  }

  /**
   * Notes what is about to become a revision: when the answer is lost, only this tells it from another computer's.
   * A new cloud guide has revision 0 until then.
   */
  noteUpload(guideId: string, cloudId: string, updatedAt: string): void {
    const { revision = 0 } = this.get(guideId) ?? {};
    this.saveLink(guideId, cloudId, revision, SENT + updatedAt);
  }

  /** The row stays without its guide, whose deletion would take it along: no backup is to link the two again. */
  remove(guideId: string): void {
    this.db.prepare('UPDATE guide_sync SET guide_id = NULL WHERE guide_id = ?').run(guideId);
    this.db.prepare('DELETE FROM common_revisions WHERE guide_id = ?').run(guideId);
  }
}

type Changed = Pick<Guide, 'id' | 'updatedAt'>;

/** Lets a change of what is not synced, such as the guide's approval record, pass for none. */
export function keepInStep(db: Db, before: Changed, after: Changed): void {
  db.prepare('UPDATE guide_sync SET local_updated_at = ? WHERE guide_id = ? AND local_updated_at = ?').run(
    after.updatedAt,
    after.id,
    before.updatedAt,
  );
}

/** Lets a newer revision replace what changed only as it does on every computer. */
function noteFollowed(db: Db, guideId: string, before: string, after: string): void {
  db.prepare(
    'UPDATE guide_sync SET local_updated_at = ? WHERE guide_id = ? AND local_updated_at IN (?, ?)',
  ).run(FOLLOWED + after, guideId, before, FOLLOWED + before);
}

/**
 * Makes a change that can always be made again: a newer revision may replace it without a question. One that `isUnsent` stays
 * on this computer, unless the guide is sent for another reason.
 */
export function following<T>(db: Db, guideId: string, change: () => T, isUnsent = false): T {
  const changeTime = db.prepare('SELECT updated_at FROM guides WHERE id = ?').pluck();
  const before = changeTime.get(guideId) as string;
  const result = change();
  const after = changeTime.get(guideId) as string;
  if (isUnsent) keepInStep(db, { id: guideId, updatedAt: before }, { id: guideId, updatedAt: after });
  if (after !== before) noteFollowed(db, guideId, before, after);
  return result;
}

/**
 * Links a guide that comes back from a backup as it was linked there. Whatever it and its cloud copy differ in is a
 * conflict, for the person to settle.
 */
export function relinkFrom(backup: Db, library: Db, guideId: string): void {
  const link = backup.prepare('SELECT * FROM guide_sync WHERE guide_id = ?').get(guideId);
  if (!link) return;
  // Another guide may have the cloud guide by now, or none is to have it since the person stopped that.
  library
    .prepare(
      `INSERT OR IGNORE INTO guide_sync (guide_id, cloud_id, revision, local_updated_at, synced_at, account)
       VALUES (@guide_id, @cloud_id, @revision - 1, '', @synced_at, @account)`,
    )
    .run(link);
}

/**
 * Has the next sync send a guide that was in step: it knows more of its blurs than the cloud, which nobody here can see. A
 * newer revision may still replace it.
 */
export function noteUnsent(db: Db, guideId: string): void {
  const time = db.prepare('SELECT updated_at FROM guides WHERE id = ?').pluck().get(guideId) as string;
  noteFollowed(db, guideId, time, time);
}

/** What a restored library takes over from the one that it replaces. */
export interface SyncedBefore {
  /** Whether it kept guides in the cloud. */
  isSynced: boolean;
  /** The ids of cloud guides that are no longer synced here. */
  stopped: string[];
}

export function syncedIn(db: Db): SyncedBefore {
  const cloudIds = (condition: string) =>
    db.prepare(`SELECT cloud_id FROM guide_sync WHERE guide_id ${condition}`).pluck().all() as string[];
  return { isSynced: cloudIds('IS NOT NULL').length > 0, stopped: cloudIds('IS NULL') };
}

/**
 * Marks all guides as restored. Where the cloud has a newer revision, the person chooses, as sync would take the restore
 * back; where it has none, the next pass takes the mark away.
 */
export function markRestored(restored: Db): void {
  restored
    .prepare(
      `UPDATE guide_sync SET local_updated_at = @mark || local_updated_at WHERE local_updated_at NOT LIKE @mark || '%'`,
    )
    .run({ mark: RESTORED });
}

/** Ends links of a restored library that had ended before: the next edit would go to the cloud without a word. */
export function stopAgain(restored: Db, stopped: readonly string[]): void {
  restored
    .prepare(
      `INSERT INTO guide_sync (cloud_id, revision, local_updated_at, synced_at)
       SELECT value, 0, '', '' FROM json_each(?) WHERE true
       ON CONFLICT (cloud_id) DO UPDATE SET guide_id = NULL`,
    )
    .run(JSON.stringify(stopped));
}

/** Puts guides that lack pictures behind the cloud, which may have them: their next upload would take them out there. */
export function markIncomplete(restored: Db, guideIds: readonly string[]): void {
  const mark = restored.prepare('UPDATE guide_sync SET revision = revision - 1 WHERE guide_id = ?');
  for (const id of guideIds) mark.run(id);
}
