import { randomUUID } from 'node:crypto';
import type { Guide, SharedStepLink, Step } from '@shared/records';
import type { SharedUsage } from '@shared/sharedSteps';
import type { StepCopies } from '@shared/stepLinks';
import { selectionRoots, subtree } from '@shared/steptree';
import { retargetLinks } from '../db/copyStepRows';
import { type Db, nowIso, transaction } from '../db/database';
import type { GuideRepo } from '../db/guides';
import type { StepRepo } from '../db/steps';
import type { UnusedFile } from '../db/stepTrash';
import { removeUnusedFiles } from './deletedFiles';
import type { GuideFiles } from './files';
import { importStepsWithFiles } from './importSteps';

/** Where a guide holds steps of a set, as stored with these steps. */
interface StoredLink extends SharedStepLink {
  /** The guide that holds them. */
  holder: string;
}

/**
 * A stamp without the change time of the steps, which also moves when their screenshots are only read. Every
 * edit moves that of the set too.
 */
const edition = (stamp: unknown) => String(stamp).replace(/\|[^|]*/, '');

/** What each step of an old copy has become in the new one: the step of its title, or else that in its place. */
function successorsOf(old: readonly Step[], created: readonly Step[]): StepCopies {
  const successors = new Map<string, string>();
  for (const step of old) {
    const [before, now] = [old, created].map((copy) => copy.filter(({ title }) => title === step.title));
    // Nothing tells which of several steps with one title came or went.
    if (before!.length === now!.length) successors.set(step.id, now![before!.indexOf(step)]!.id);
  }
  // Once steps were added or removed, places tell nothing.
  if (old.length !== created.length) return successors;
  const taken = new Set(successors.values());
  for (const [place, { id }] of old.entries()) {
    const inPlace = created[place]!.id;
    if (!successors.has(id) && !taken.has(inPlace)) successors.set(id, inPlace);
  }
  return successors;
}

/**
 * Reusable step sets: guides whose steps others take in as linked copies. A copy has one insertion id, by
 * which it is replaced as a whole when its set changes.
 */
export class SharedSteps {
  /** All sets with their stamps at the last `sync`, and when that was. */
  #synced = { sets: '', at: '' };

  constructor(
    private readonly db: Db,
    private readonly guides: GuideRepo,
    private readonly steps: StepRepo,
    private readonly files: GuideFiles,
  ) {}

  /** Of every set, a text that changes whenever the set's steps or title do. */
  stamps(): Map<string, string> {
    const rows = this.db
      .prepare(
        `SELECT guides.id, count(steps.id), coalesce(max(steps.updated_at), ''), guides.updated_at, guides.title
         FROM guides LEFT JOIN steps ON guide_id = guides.id AND deleted_at IS NULL
         WHERE iif(json_valid(guides.settings), json_type(guides.settings, '$.reusable'), '') = 'true'
         GROUP BY guides.id`,
      )
      .raw()
      .all() as [string, ...unknown[]][];
    return new Map(rows.map(([id, ...parts]) => [id, parts.join('|')]));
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
    return transaction(this.db, () => {
      const ids = this.steps.treeItems(setId).map((step) => step.id);
      const created = importStepsWithFiles(this.steps, this.files, ids, guideId, after);
      const sharedFrom = { guideId: setId, insertId, stamp: this.stamps().get(setId)! };
      this.steps.updateMany(created, { settings: { sharedFrom } });
      return created;
    });
  }

  /** Makes a set of these steps; a linked copy of it takes their place. */
  create(fromGuideId: string, stepIds: string[], title: string): Guide {
    let setId = '';
    const take = () => {
      setId = this.guides.create({ title: title.trim() || 'Reusable steps' }).id;
      this.guides.update(setId, { settings: { reusable: true } });
      if (stepIds.length === 0) return [];
      const items = this.steps.treeItems(fromGuideId);
      const roots = selectionRoots(items, stepIds);
      const taken = roots.flatMap((root) => [...subtree(items, root)]);
      importStepsWithFiles(this.steps, this.files, stepIds, setId, null);
      const copies = this.insert(setId, fromGuideId, roots.at(-1) ?? null);
      const successors = new Map(taken.map((id, place) => [id, copies[place]!]));
      return this.deleteForGood(fromGuideId, taken, successors);
    };
    try {
      removeUnusedFiles(this.files, transaction(this.db, take));
    } catch (error) {
      if (setId && !this.guides.get(setId)) this.files.removeGuide(setId);
      throw error;
    }
    return this.guides.require(setId);
  }

  unlink(guideId: string, insertId: string): void {
    const ids = this.copy(guideId, insertId).map((step) => step.id);
    this.steps.updateMany(ids, { settings: { sharedFrom: null } });
  }

  remove(guideId: string, insertId: string): void {
    const ids = this.copy(guideId, insertId).map((step) => step.id);
    removeUnusedFiles(
      this.files,
      transaction(this.db, () => this.deleteForGood(guideId, ids)),
    );
  }

  /** Brings every copy that is out of date up to date; answers how many were. */
  sync(): number {
    const now = nowIso();
    const stamps = this.stamps();
    const sets = JSON.stringify([...stamps].sort());
    // Going through the steps of a large library takes long. While the sets are as they were, only a guide
    // that changed can have received a copy that is out of date.
    const links = this.links(sets === this.#synced.sets ? this.#synced.at : '');
    const stale = links.filter((link) => edition(link.stamp) !== edition(stamps.get(link.guideId)));
    const copies = new Map(stale.map((link) => [`${link.holder} ${link.insertId}`, link]));
    let refreshed = 0;
    let failed = false;
    for (const { holder, insertId, guideId } of copies.values()) {
      try {
        if (stamps.has(guideId) && !stamps.has(holder)) {
          this.refresh(holder, insertId, guideId);
          refreshed++;
        } else this.unlink(holder, insertId);
      } catch (error) {
        failed = true;
        console.error('[library] Reusable steps could not be updated', error);
      }
    }
    this.#synced = failed ? { sets: '', at: '' } : { sets, at: now };
    return refreshed;
  }

  /** The new copy stands where the old one ended. */
  private refresh(holder: string, insertId: string, setId: string): void {
    const unused = transaction(this.db, () => {
      const old = this.copy(holder, insertId);
      const ids = old.map((step) => step.id);
      const last = selectionRoots(this.steps.treeItems(holder), ids).at(-1) ?? null;
      const created = this.insert(setId, holder, last, insertId).map((id) => this.steps.require(id));
      return this.deleteForGood(holder, ids, successorsOf(old, created));
    });
    removeUnusedFiles(this.files, unused);
  }

  /** The live steps of one copy. */
  private copy(guideId: string, insertId: string): Step[] {
    return this.steps.list(guideId).filter((step) => step.settings.sharedFrom?.insertId === insertId);
  }

  /** The copies in all guides, or in those that changed since. A copy comes once for each of its stamps. */
  private links(changedSince = ''): StoredLink[] {
    return this.db
      .prepare(
        `SELECT DISTINCT guide_id AS holder,
           settings ->> '$.sharedFrom.guideId' AS guideId,
           settings ->> '$.sharedFrom.insertId' AS insertId,
           settings ->> '$.sharedFrom.stamp' AS stamp
         FROM steps
         WHERE deleted_at IS NULL AND iif(json_valid(settings), settings ->> '$.sharedFrom.insertId', NULL) IS NOT NULL
           ${changedSince && 'AND guide_id IN (SELECT id FROM guides WHERE updated_at >= @changedSince)'}`,
      )
      .all(changedSince ? { changedSince } : {}) as StoredLink[];
  }

  /**
   * Deletes these steps without the way through the trash. Choices and links lead to their successors from
   * then on. What the person nested under them stays: under the successor, or else behind them.
   */
  private deleteForGood(guideId: string, ids: string[], successors: StepCopies = new Map()): UnusedFile[] {
    if (ids.length === 0) return [];
    const all = new Map(this.steps.listAll(guideId).map((step) => [step.id, step]));
    if (successors.size > 0) retargetLinks(this.db, successors, all.keys());
    const going = new Set(ids);
    let behind = selectionRoots(this.steps.treeItems(guideId), ids).at(-1)!;
    for (const { id, parentId, deletedAt } of all.values()) {
      if (!parentId || !going.has(parentId) || going.has(id)) continue;
      const successor = successors.get(parentId);
      if (deletedAt) this.steps.write(id, { parentId: null });
      else if (successor) this.steps.move([id], { kind: 'inside', id: successor });
      else {
        this.steps.move([id], { kind: 'after', id: behind });
        behind = id;
      }
    }
    this.steps.trash(ids);
    return this.steps.purge(ids);
  }
}
