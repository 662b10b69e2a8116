import { hash, randomUUID } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import type { Guide, SharedStepLink, Step } from '@shared/records';
import type { SharedUsage } from '@shared/sharedSteps';
import type { StepCopies } from '@shared/stepLinks';
import { childrenOf, type MoveTarget, placementsFrom, selectionRoots, subtree } from '@shared/steptree';
import { retargetLinks, takeOver } from '../db/copyStepRows';
import { type Db, nowIso, transaction } from '../db/database';
import type { GuideRepo } from '../db/guides';
import { edition, setStamps } from '../db/setStamps';
import { stepContentReader } from '../db/stepContent';
import type { StepRepo } from '../db/steps';
import type { UnusedFile } from '../db/stepTrash';
import { removeUnusedFiles } from './deletedFiles';
import type { GuideFiles } from './files';
import { importStepsWithFiles } from './importSteps';
import { isCurrent, isOf, successorsOf } from './setCopies';

/** Where a guide holds steps of a set, as stored with these steps. */
interface StoredLink extends SharedStepLink {
  /** The guide that holds them. */
  holder: string;
}

const idsOf = (steps: readonly Step[]) => steps.map((step) => step.id);

/** Always the same for a text. */
function idFrom(text: string): string {
  const digits = hash('sha256', text).slice(0, 32);
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}

/**
 * Reusable step sets: guides whose steps others take in as linked copies. A copy has one insertion id, by
 * which it is replaced as a whole when its set changes.
 */
export class SharedSteps {
  /** All sets with their stamps at the last `sync`, and when that was. */
  #synced = { sets: '', at: '' };
  private readonly contentOf;

  constructor(
    private readonly db: Db,
    private readonly guides: GuideRepo,
    private readonly steps: StepRepo,
    private readonly files: GuideFiles,
  ) {
    this.contentOf = stepContentReader(db);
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
      const known = this.knownAs(this.copySet(setId, guideId, after, insertId));
      takeOver(this.db, known);
      return idsOf([...known.values()]);
    });
  }

  private copySet(setId: string, guideId: string, after: string | null, insertId: string): Step[] {
    const ids = idsOf(this.steps.list(setId));
    const created = importStepsWithFiles(this.steps, this.files, ids, guideId, after);
    const sharedFrom = { guideId: setId, insertId, stamp: setStamps(this.db).get(setId)! };
    this.steps.updateMany(created, { settings: { sharedFrom } });
    return created.map((id) => this.steps.require(id));
  }

  /**
   * The steps of a new copy with the ids that they are to have: those of the steps that they replace, and else one
   * that their title leads to. A step that is deleted in the set and comes back is then the same in its copies again.
   */
  private knownAs(created: Step[], replaced: ReadonlyMap<string, Step> = new Map()): Map<string, Step> {
    const titles = created.map(({ title }) => title);
    return new Map(
      created.map((step) => {
        const isUnique = titles.indexOf(step.title) === titles.lastIndexOf(step.title);
        const id = idFrom(`${step.settings.sharedFrom!.insertId} ${step.title}`);
        const isFree = isUnique && !this.steps.get(id);
        return [step.id, replaced.get(step.id) ?? { ...step, id: isFree ? id : step.id }];
      }),
    );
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
      retargetLinks(this.db, successors, idsOf(this.steps.listAll(fromGuideId)));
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
    const made = this.db.prepare('UPDATE steps SET created_at = ? WHERE id = ?');
    transaction(this.db, () => {
      // Sync tells by it that these are steps of their own now, also for computers that have the set.
      for (const id of this.letGo(guideId, insertId)) made.run(nowIso(), id);
    });
  }

  private letGo(guideId: string, insertId: string): string[] {
    const ids = idsOf(this.copy(guideId, insertId));
    this.steps.updateMany(ids, { settings: { sharedFrom: null } });
    return ids;
  }

  remove(guideId: string, insertId: string): void {
    const ids = idsOf(this.copy(guideId, insertId));
    removeUnusedFiles(
      this.files,
      transaction(this.db, () => this.deleteForGood(guideId, ids)),
    );
  }

  /** Brings every copy that is out of date up to date; answers how many were. */
  sync(): number {
    const now = nowIso();
    const stamps = setStamps(this.db);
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
        } else this.letGo(holder, insertId);
      } catch (error) {
        failed = true;
        console.error('[library] Reusable steps could not be updated', error);
      }
    }
    this.#synced = failed ? { sets: '', at: '' } : { sets, at: now };
    return refreshed;
  }

  /** The steps of the copy keep their ids: links, choices, versions and approvals name them. */
  private refresh(holder: string, insertId: string, setId: string): void {
    const all = this.steps.listAll(holder).filter(isOf(insertId));
    if (this.isCurrent(holder, insertId, setId)) {
      this.restamp(all, setStamps(this.db).get(setId)!);
      return;
    }
    const live = all.filter((step) => !step.deletedAt);
    const waiting = live.length === 0 && all.find(({ settings }) => settings.sharedFrom!.behind);
    const place = waiting && this.placeOf(waiting);
    const unused = transaction(this.db, () => {
      const last = selectionRoots(this.steps.treeItems(holder), idsOf(live)).at(-1) ?? null;
      const created = this.copySet(setId, holder, last, insertId);
      if (created.length === 0) return this.takeAway(live, setStamps(this.db).get(setId)!);
      if (place) this.steps.move(idsOf(created), place);
      const old = waiting ? all.filter(({ deletedAt }) => deletedAt === waiting.deletedAt) : live;
      const successors = successorsOf(old, created);
      const byId = new Map(old.map((step) => [step.id, step]));
      const replaced = new Map([...successors].map(([id, copy]) => [copy, byId.get(id)!]));
      const known = this.knownAs(created, replaced);
      const files = this.deleteForGood(holder, idsOf(old), successors);
      takeOver(this.db, known);
      // The comparison with an approved revision shows a step with another number as moved.
      this.steps.applyPlacements(holder, placementsFrom(childrenOf(this.steps.treeItems(holder))));
      return files;
    });
    removeUnusedFiles(this.files, unused);
  }

  private isCurrent(holder: string, insertId: string, setId: string): boolean {
    const bytes = (guideId: string, file: string) => {
      const path = this.files.pathFor(guideId, file);
      return existsSync(path) ? readFileSync(path) : null;
    };
    return isCurrent(this.contentOf(setId), this.contentOf(holder), insertId, (ofSet, ofCopy) => {
      if (ofSet === ofCopy) return true;
      const [original, copy] = [bytes(setId, ofSet), bytes(holder, ofCopy)];
      return original !== null && copy !== null && original.equals(copy);
    });
  }

  /** Changes neither the steps nor their guide: nothing shows the stamp. */
  private restamp(steps: Step[], stamp: string): void {
    for (const { id, settings, updatedAt } of steps) {
      const sharedFrom = { ...settings.sharedFrom!, stamp };
      this.steps.write(id, { settings: { ...settings, sharedFrom } }, updatedAt);
    }
  }

  /** The set has no steps, but may get some back. Its copy waits in the trash and remembers its place. */
  private takeAway(copy: Step[], stamp: string): UnusedFile[] {
    const { guideId } = copy[0]!;
    const items = this.steps.treeItems(guideId);
    const [root] = selectionRoots(items, idsOf(copy));
    const siblings = [...childrenOf(items).values()].find((list) => list.includes(root!))!;
    const behind = siblings.slice(0, siblings.indexOf(root!));
    this.freeNested(guideId, idsOf(copy));
    this.restamp(copy, stamp);
    const { settings } = this.steps.require(root!);
    this.steps.write(root!, { settings: { ...settings, sharedFrom: { ...settings.sharedFrom!, behind } } });
    this.steps.trash(idsOf(copy));
    return [];
  }

  private placeOf({ guideId, parentId, settings }: Step): MoveTarget {
    const items = this.steps.treeItems(guideId);
    const parent = items.some(({ id }) => id === parentId) ? parentId : null;
    const siblings = childrenOf(items).get(parent) ?? [];
    const previous = settings.sharedFrom?.behind?.findLast((id) => siblings.includes(id));
    if (previous) return { kind: 'after', id: previous };
    if (siblings[0]) return { kind: 'before', id: siblings[0] };
    return parent ? { kind: 'inside', id: parent } : { kind: 'end' };
  }

  /** The live steps of one copy. */
  private copy(guideId: string, insertId: string): Step[] {
    return this.steps.list(guideId).filter(isOf(insertId));
  }

  /**
   * The copies in all guides, or in those that changed since, with those that wait for steps. A copy comes once for
   * each of its stamps.
   */
  private links(changedSince = ''): StoredLink[] {
    return this.db
      .prepare(
        `SELECT DISTINCT guide_id AS holder,
           settings ->> '$.sharedFrom.guideId' AS guideId,
           settings ->> '$.sharedFrom.insertId' AS insertId,
           settings ->> '$.sharedFrom.stamp' AS stamp
         FROM steps
         WHERE iif(json_valid(settings), settings ->> '$.sharedFrom.insertId', NULL) IS NOT NULL
           AND (deleted_at IS NULL OR settings -> '$.sharedFrom.behind' IS NOT NULL)
           ${changedSince && 'AND guide_id IN (SELECT id FROM guides WHERE updated_at >= @changedSince)'}`,
      )
      .all(changedSince ? { changedSince } : {}) as StoredLink[];
  }

  /** Deletes these steps without the way through the trash. */
  private deleteForGood(guideId: string, ids: string[], successors?: StepCopies): UnusedFile[] {
    if (ids.length === 0) return [];
    this.freeNested(guideId, ids, successors);
    this.steps.trash(ids);
    return this.steps.purge(ids);
  }

  /** What the person nested under steps that go stays: under their successors, or else behind them. */
  private freeNested(guideId: string, ids: string[], successors: StepCopies = new Map()): void {
    const going = new Set(ids);
    const last = selectionRoots(this.steps.treeItems(guideId), ids).at(-1);
    let target: MoveTarget = last ? { kind: 'after', id: last } : { kind: 'end' };
    for (const { id, parentId, deletedAt } of this.steps.listAll(guideId)) {
      if (!parentId || !going.has(parentId) || going.has(id)) continue;
      const successor = successors.get(parentId);
      if (deletedAt) this.steps.write(id, { parentId: null });
      else if (successor) this.steps.move([id], { kind: 'inside', id: successor });
      else {
        this.steps.move([id], target);
        target = { kind: 'after', id };
      }
    }
  }
}
