import { PlainError } from '../errors';
import { type Db, nowIso } from './database';
import { type LocalState, readState, writeState } from './syncState';

/** A synced guide: the cloud guide it belongs to, the revision that it was last in step with, and what happened since. */
export interface SyncLink {
  guideId: string;
  cloudId: string;
  revision: number;
  local: LocalState;
  syncedAt: string;
  /** Where the cloud guide was last seen; empty while that is not known. */
  account: string;
  /** The guide's title and change time now. */
  title: string;
  updatedAt: string;
}

const SELECT = `
  SELECT guide_id AS guideId, cloud_id AS cloudId, revision, local_updated_at AS state, synced_at AS syncedAt,
         account, title, updated_at AS updatedAt
  FROM guide_sync JOIN guides ON guides.id = guide_id`;

export class SyncLinks {
  constructor(
    private readonly db: Db,
    private readonly account: () => string,
  ) {}

  private select(condition: string, ...values: string[]): SyncLink[] {
    const rows = this.db.prepare(`${SELECT} ${condition}`).all(...values) as (SyncLink & { state: string })[];
    return rows.map(({ state, ...link }) => ({ ...link, local: readState(state, link.updatedAt) }));
  }

  all(): SyncLink[] {
    return this.select('ORDER BY guide_sync.rowid');
  }

  get(guideId: string): SyncLink | undefined {
    return this.select('WHERE guide_id = ?', guideId)[0];
  }

  ofCloudGuide(cloudId: string): SyncLink | undefined {
    return this.select('WHERE cloud_id = ? COLLATE NOCASE', cloudId)[0];
  }

  /** Of any guide, linked or not. */
  guide(guideId: string): Pick<SyncLink, 'title' | 'updatedAt'> | undefined {
    return this.db.prepare('SELECT title, updated_at AS updatedAt FROM guides WHERE id = ?').get(guideId) as
      | SyncLink
      | undefined;
  }

  /** The state of a guide that is in step as it stands. Fails for one that was deleted meanwhile. */
  inStep(guideId: string): LocalState {
    const guide = this.guide(guideId);
    if (!guide) throw new PlainError('This guide no longer exists');
    return { is: 'inStep', time: guide.updatedAt };
  }

  /**
   * Does nothing for a guide that was deleted meanwhile. A cloud guide stays in its account: the person may have
   * changed to another one during the transfer. `edited` is the last revision that somebody edited, if that is another one.
   */
  saveLink(guideId: string, cloudId: string, revision: number, local: LocalState, edited = revision): void {
    this.db.prepare('DELETE FROM guide_sync WHERE cloud_id = ? AND guide_id IS NULL').run(cloudId);
    this.db
      .prepare(
        `INSERT INTO guide_sync (guide_id, cloud_id, revision, local_updated_at, synced_at, account)
         SELECT id, @cloudId, @revision, @state, @now, @account FROM guides WHERE id = @guideId
         ON CONFLICT (guide_id) DO UPDATE
         SET cloud_id = @cloudId, revision = @revision, local_updated_at = @state, synced_at = @now,
             account = iif(cloud_id = @cloudId, account, @account)`,
      )
      .run({ guideId, cloudId, revision, state: writeState(local), now: nowIso(), account: this.account() });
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

  /** The row stays without its guide, whose deletion would take it along: no backup is to link the two again. */
  remove(guideId: string): void {
    this.db.prepare('UPDATE guide_sync SET guide_id = NULL WHERE guide_id = ?').run(guideId);
    this.db.prepare('DELETE FROM common_revisions WHERE guide_id = ?').run(guideId);
  }
}

/** Links a guide that comes back from a backup as it was linked there, but behind the cloud. */
export function relinkFrom(backup: Db, library: Db, guideId: string): void {
  const link = backup.prepare('SELECT * FROM guide_sync WHERE guide_id = ?').get(guideId);
  if (!link) return;
  // Another guide may have the cloud guide by now, or none is to have it since the person stopped that.
  library
    .prepare(
      `INSERT OR IGNORE INTO guide_sync (guide_id, cloud_id, revision, local_updated_at, synced_at, account)
       VALUES (@guide_id, @cloud_id, @revision - 1, @state, @synced_at, @account)`,
    )
    .run({ ...(link as object), state: writeState({ is: 'unrelated' }) });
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
