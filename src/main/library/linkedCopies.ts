import { hash } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import type { SharedStepLink, Step } from '@shared/records';
import type { StepCopies } from '@shared/stepLinks';
import { childrenOf, flattenSteps, type MoveTarget, placementsFrom, selectionRoots } from '@shared/steptree';
import { takeOver } from '../db/copyStepRows';
import { type Db, transaction } from '../db/database';
import { setStamps } from '../db/setStamps';
import { stepContentReader } from '../db/stepContent';
import type { StepRepo } from '../db/steps';
import type { UnusedFile } from '../db/stepTrash';
import { isCurrent, isOf, successorsOf } from './compareCopy';
import { removeUnusedFiles } from './deletedFiles';
import type { GuideFiles } from './files';
import { importStepsWithFiles } from './importSteps';

export const idsOf = (steps: readonly Pick<Step, 'id'>[]) => steps.map((step) => step.id);

/** Whether the step belongs to a copy that left the guide because its set had no steps. */
const isWaiting = ({ settings }: Step) => settings.sharedFrom?.behind !== undefined;

/** Always the same for a text. */
function idFrom(text: string): string {
  const digits = hash('sha256', text).slice(0, 32);
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}

/** The copies of reusable steps in the guides that use them. */
export class LinkedCopies {
  private readonly contentOf;

  constructor(
    private readonly db: Db,
    private readonly steps: StepRepo,
    private readonly files: GuideFiles,
  ) {
    this.contentOf = stepContentReader(db);
  }

  /** Answers the new steps' ids, each before its substeps. */
  insert(setId: string, guideId: string, after: string | null, insertId: string): string[] {
    return transaction(this.db, () => {
      const known = this.knownAs(this.copySet(setId, guideId, after, insertId));
      takeOver(this.db, known);
      return idsOf([...known.values()]);
    });
  }

  /**
   * The steps of a new copy by the ids that they are to have. Those follow from the steps of the set: one that is
   * deleted there and comes back is then the same in its copies again.
   */
  private copySet(setId: string, guideId: string, after: string | null, insertId: string): Map<string, Step> {
    const originals = idsOf(flattenSteps(this.steps.list(setId)));
    const created = importStepsWithFiles(this.steps, this.files, originals, guideId, after);
    const sharedFrom = { guideId: setId, insertId, stamp: setStamps(this.db).get(setId)! };
    this.steps.updateMany(created, { settings: { sharedFrom } });
    return new Map(
      created.map((id, place) => [idFrom(`${insertId} ${originals[place]}`), this.steps.require(id)]),
    );
  }

  /** The steps as which those of a new copy go on: the steps that they replace, or else themselves. */
  private knownAs(copy: ReadonlyMap<string, Step>, replaced: ReadonlyMap<string, Step> = new Map()) {
    return new Map(
      [...copy].map(([id, step]) => [
        step.id,
        replaced.get(step.id) ?? (this.steps.get(id) ? step : { ...step, id }),
      ]),
    );
  }

  /** The steps of the copy keep their ids: links, choices, versions and approvals name them. */
  refresh(holder: string, insertId: string, setId: string): void {
    const all = this.steps.listAll(holder).filter(isOf(insertId));
    const live = all.filter((step) => !step.deletedAt);
    // Whoever takes a waiting copy out of the trash wants to keep it.
    const isRestored = live.some(isWaiting) && this.steps.treeItems(setId).length === 0;
    if (isRestored || this.isCurrent(holder, insertId, setId)) {
      this.relink(all, { stamp: setStamps(this.db).get(setId)! });
      return;
    }
    const waiting = live.length === 0 && all.find(isWaiting);
    const place = waiting && this.placeOf(waiting);
    const unused = transaction(this.db, () => {
      const last = selectionRoots(this.steps.treeItems(holder), idsOf(live)).at(-1) ?? null;
      const copy = this.copySet(setId, holder, last, insertId);
      const created = [...copy.values()];
      if (created.length === 0) return this.takeAway(live, setStamps(this.db).get(setId)!);
      if (place) this.steps.move(idsOf(created), place);
      const old = waiting ? all.filter(({ deletedAt }) => deletedAt === waiting.deletedAt) : live;
      const successors = successorsOf(old, created);
      const byId = new Map(old.map((step) => [step.id, step]));
      const replaced = new Map([...successors].map(([id, successor]) => [successor, byId.get(id)!]));
      const known = this.knownAs(copy, replaced);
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

  /** Changes neither the steps nor their guide: nothing shows this. */
  private relink(steps: Step[], change: Partial<SharedStepLink>): void {
    for (const { id, settings, updatedAt } of steps) {
      const sharedFrom = { ...settings.sharedFrom!, ...change };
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
    this.relink(copy, { stamp, behind });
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

  /** Deletes these steps without the way through the trash. */
  deleteForGood(guideId: string, ids: string[], successors?: StepCopies): UnusedFile[] {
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
