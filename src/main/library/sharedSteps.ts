import { randomUUID } from 'node:crypto';
import type { Guide, SharedStepLink, Step } from '@shared/records';
import type { SharedUsage } from '@shared/sharedSteps';
import { selectionRoots, subtree } from '@shared/steptree';
import { type Db, nowIso, transaction } from '../db/database';
import type { GuideRepo } from '../db/guides';
import { edition, setStamps } from '../db/setStamps';
import type { StepRepo } from '../db/steps';
import { isOf } from './compareCopy';
import type { GuideFiles } from './files';
import { importStepsWithFiles } from './importSteps';
import { idsOf, LinkedCopies } from './linkedCopies';

/** Where a guide holds steps of a set, as stored with these steps. */
interface StoredLink extends SharedStepLink {
  /** The guide that holds them. */
  holder: string;
  /** Whether the copy doesn't name the steps of its set. */
  isOld: 0 | 1;
}

/**
 * Reusable step sets: guides whose steps others take in as linked copies. A copy has one insertion id, by
 * which it is known when its set changes.
 */
export class SharedSteps {
  /** All sets with their stamps at the last `sync`, and when that was. */
  #synced = { sets: '', at: '' };
  private readonly copies: LinkedCopies;

  constructor(
    private readonly db: Db,
    private readonly guides: GuideRepo,
    private readonly steps: StepRepo,
    private readonly files: GuideFiles,
  ) {
    this.copies = new LinkedCopies(db, steps, files);
  }

  usage(setId: string): SharedUsage[] {
    const copies = new Map<string, Set<string>>();
    for (const { guideId, holder, insertId } of this.links()) {
      if (guideId === setId) copies.set(holder, (copies.get(holder) ?? new Set()).add(insertId));
    }
    return [...copies]
      .map(([guideId, { size }]) => ({ guideId, title: this.guides.get(guideId)?.title ?? '', count: size }))
      .sort((a, b) => a.title.localeCompare(b.title));
  }

  /** Answers the new steps' ids, each before its substeps. */
  insert(setId: string, guideId: string, after: string | null, insertId: string = randomUUID()): string[] {
    if (!this.guides.require(setId).settings.reusable) throw new Error('These steps aren’t reusable');
    if (this.guides.require(guideId).settings.reusable) {
      throw new Error('Reusable steps can’t contain other reusable steps');
    }
    return this.copies.insert(setId, guideId, after, insertId);
  }

  /** Makes a set of these steps, which become a linked copy of it. */
  create(fromGuideId: string, stepIds: string[], title: string): Guide {
    let setId = '';
    try {
      transaction(this.db, () => {
        setId = this.guides.create({ title: title.trim() || 'Reusable steps' }).id;
        this.guides.update(setId, { settings: { reusable: true } });
        if (stepIds.length > 0) this.moveInto(setId, fromGuideId, stepIds);
      });
    } catch (error) {
      if (setId) this.files.removeGuide(setId);
      throw error;
    }
    return this.guides.require(setId);
  }

  private moveInto(setId: string, guideId: string, stepIds: string[]): void {
    const items = this.steps.treeItems(guideId);
    const roots = selectionRoots(items, stepIds);
    const taken = roots.flatMap((root) => [...subtree(items, root)]);
    const originals = importStepsWithFiles(this.steps, this.files, stepIds, setId, null);
    // A copy is in one piece.
    const last = roots.pop()!;
    if (roots.length > 0) this.steps.move(roots, { kind: 'before', id: last });
    this.copies.link(taken, originals);
  }

  unlink(guideId: string, insertId: string): void {
    this.steps.updateMany(idsOf(this.copy(guideId, insertId)), { settings: { sharedFrom: null } });
  }

  /** Answers the steps, which go to the trash. */
  remove(guideId: string, insertId: string): string[] {
    const ids = idsOf(this.copy(guideId, insertId));
    if (ids.length > 0) this.copies.trash(guideId, ids);
    return ids;
  }

  /** Brings every copy that is out of date up to date; answers how many were. */
  sync(): number {
    const now = nowIso();
    const stamps = setStamps(this.db);
    const sets = JSON.stringify([...stamps].sort());
    // Going through the steps of a large library takes long. While the sets are as they were, only a guide
    // that changed can have received a copy that is out of date.
    const links = this.links(sets === this.#synced.sets ? this.#synced.at : '');
    // Another computer may have the set of a copy that is missing here.
    const stale = links.filter(
      ({ guideId, stamp, isOld, holder }) =>
        stamps.has(guideId) &&
        !stamps.has(holder) &&
        (isOld || edition(stamp) !== edition(stamps.get(guideId))),
    );
    const copies = new Map(stale.map((link) => [`${link.holder} ${link.insertId}`, link]));
    let refreshed = 0;
    let failed = false;
    for (const { holder, insertId, guideId } of copies.values()) {
      try {
        if (this.copies.refresh(holder, insertId, guideId)) refreshed++;
      } catch (error) {
        failed = true;
        console.error('[library] Reusable steps could not be updated', error);
      }
    }
    this.#synced = failed ? { sets: '', at: '' } : { sets, at: now };
    return refreshed;
  }

  /** The live steps of one copy. */
  private copy(guideId: string, insertId: string): Step[] {
    return this.steps.list(guideId).filter(isOf(insertId));
  }

  /**
   * The copies in all guides, or in those that changed since. A copy comes once for each of its stamps.
   */
  private links(changedSince = ''): StoredLink[] {
    return this.db
      .prepare(
        `SELECT DISTINCT guide_id AS holder,
           settings ->> '$.sharedFrom.guideId' AS guideId,
           settings ->> '$.sharedFrom.insertId' AS insertId,
           settings ->> '$.sharedFrom.stamp' AS stamp,
           settings -> '$.sharedFrom.original' IS NULL AS isOld
         FROM steps
         WHERE iif(json_valid(settings), settings ->> '$.sharedFrom.insertId', NULL) IS NOT NULL
           AND deleted_at IS NULL
           ${changedSince && 'AND guide_id IN (SELECT id FROM guides WHERE updated_at >= @changedSince)'}`,
      )
      .all(changedSince ? { changedSince } : {}) as StoredLink[];
  }
}
