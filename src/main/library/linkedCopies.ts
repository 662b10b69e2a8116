import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { inPlace } from '@shared/applyOrder';
import type { SharedStepLink, Step } from '@shared/records';
import { relinkStep } from '@shared/stepLinks';
import { childrenOf, placementsFrom, type TreeItem } from '@shared/steptree';
import { pictureNames } from '@shared/transfer/package/guidePackage';
import { copyComparer, retargetLinks, takeOver } from '../db/copyStepRows';
import { type Db, transaction } from '../db/database';
import { forgetUncovered, keepOthersStillHidden } from '../db/hidden';
import { hideAsInSets } from '../db/hideAlso';
import { setStamps } from '../db/setStamps';
import { stepContentReader } from '../db/stepContent';
import type { StepRepo } from '../db/steps';
import type { UnusedFile } from '../db/stepTrash';
import { following } from '../sync/links';
import { COPY_KEYS, isOf, orderBefore, showTheSame, type WantedStep, wantedIn } from './compareCopy';
import { removeUnusedFiles } from './deletedFiles';
import type { GuideFiles } from './files';
import { importStepsWithFiles } from './importSteps';
import { listHolding, placeCopy, without, withWaiting } from './placeCopy';
import { isWaiting, sameSteps } from './sameSteps';

export const idsOf = (steps: readonly Pick<Step, 'id'>[]) => steps.map((step) => step.id);

/** The ids that steps of a set have in a copy. */
type CopyIds = ReadonlyMap<WantedStep, string>;

/** The steps that a copy has already. */
type KnownSteps = ReadonlyMap<WantedStep, Step>;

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
      const ids = this.idsFor(this.wanted(setId, insertId));
      takeOver(this.db, this.copy(ids, guideId, after));
      return [...ids.values()];
    });
  }

  private wanted(setId: string, insertId: string): WantedStep[] {
    const stamp = setStamps(this.db).get(setId)!;
    return wantedIn(this.contentOf(setId), { guideId: setId, insertId, stamp });
  }

  private idsFor(wanted: readonly WantedStep[], known: KnownSteps = new Map()): CopyIds {
    const freeId = (id: string) => (this.steps.get(id) ? randomUUID() : id);
    return new Map(wanted.map((step) => [step, known.get(step)?.id ?? freeId(step.id)]));
  }

  /** Copies steps of a set into a guide. Answers as which steps there the new ones go on. */
  private copy(ids: CopyIds, guideId: string, after: string | null, known: KnownSteps = new Map()) {
    const links = [...ids.keys()].map(({ settings }) => settings.sharedFrom);
    const originals = links.map(({ original }) => original.id);
    const created = importStepsWithFiles(this.steps, this.files, originals, guideId, after);
    return new Map(
      [...ids].map(([step, id], place) => {
        const { sharedFrom } = step.settings;
        const copy = this.steps.update(created[place]!, { settings: { sharedFrom } });
        return [copy.id, { id, createdAt: (known.get(step) ?? copy).createdAt }];
      }),
    );
  }

  /** The steps of the copy keep their ids: links, choices, versions and approvals name them. */
  refresh(holder: string, insertId: string, setId: string): void {
    const wanted = this.wanted(setId, insertId);
    if (wanted.length > 0) this.keepRestored(holder, insertId, wanted);
    const all = this.steps.listAll(holder).filter(isOf(insertId));
    const live = all.filter((step) => !step.deletedAt);
    if (live.length === 0 && !all.some(isWaiting)) return;
    const known = sameSteps(wanted, all, COPY_KEYS);
    // Whoever takes a waiting copy out of the trash wants to keep it.
    const isKept = live.some(({ settings }) => settings.sharedFrom?.behind);
    if (wanted.length === 0 && live.length > 0 && !isKept) this.takeAway(live, setId);
    else if (wanted.length === 0 || this.isCurrent(wanted, live, known)) this.relink(all, setId, known);
    else removeUnusedFiles(this.files, this.replace(holder, all, wanted, known));
  }

  /** Copies that an earlier version made don't know which steps of their set they are. Nothing else of them changes. */
  nameSteps(holder: string, insertId: string, setId: string): void {
    const copy = this.steps.listAll(holder).filter(isOf(insertId));
    this.relink(copy, setId, sameSteps(this.wanted(setId, insertId), copy, COPY_KEYS));
  }

  /** What somebody took out of the trash stays as an ordinary step when the set has others by now. */
  private keepRestored(guideId: string, insertId: string, wanted: readonly WantedStep[]): void {
    const inSet = new Set(wanted.map(({ settings }) => settings.sharedFrom.original.id));
    const restored = this.steps.list(guideId).filter((step) => {
      const { behind, original } = step.settings.sharedFrom ?? {};
      return isOf(insertId)(step) && behind && !inSet.has(original?.id ?? '');
    });
    if (restored.length === 0) return;
    // They follow their set for the last time, which may have hidden something since.
    hideAsInSets(this.db, guideId);
    this.following(guideId, () => this.unlink(idsOf(restored)));
  }

  unlink(ids: string[]): void {
    transaction(this.db, () => {
      this.steps.updateMany(ids, { settings: { sharedFrom: null } });
      for (const id of ids) this.steps.noteUnlinked(id);
    });
  }

  private isCurrent(wanted: readonly WantedStep[], live: readonly Step[], known: KnownSteps): boolean {
    const copies = new Set(known.values());
    if (copies.size < wanted.length || live.length !== copies.size || !live.every((step) => copies.has(step)))
      return false;
    const order = childrenOf(placesIn(this.idsFor(wanted, known)));
    if (inPlace(orderBefore(live), order, () => true).size < live.length) return false;
    const ids = new Map([...known].map(([{ settings }, { id }]) => [settings.sharedFrom.original.id, id]));
    return [...known].every(([step, copy]) =>
      showTheSame(relinkStep(step, ids), copy, (ofSet, ofCopy) =>
        this.files.isSame(ofSet, step.settings.sharedFrom.guideId, ofCopy, copy.guideId),
      ),
    );
  }

  /** Changes neither the steps nor their guide: nothing shows this. */
  private relink(steps: readonly Step[], setId: string, known: KnownSteps): void {
    const links = new Map([...known].map(([{ settings }, copy]) => [copy, settings.sharedFrom]));
    const stamp = setStamps(this.db).get(setId)!;
    forgetUncovered(this.db, idsOf([...known.values()]));
    for (const step of steps) this.setLink(step, links.get(step) ?? { ...step.settings.sharedFrom!, stamp });
  }

  private setLink({ id, settings, updatedAt }: Step, sharedFrom: SharedStepLink): void {
    this.steps.write(id, { settings: { ...settings, sharedFrom } }, updatedAt);
  }

  private replace(guideId: string, all: Step[], wanted: WantedStep[], known: KnownSteps): UnusedFile[] {
    const shown = all.filter((step) => !step.deletedAt || isWaiting(step));
    const ids = this.idsFor(wanted, known);
    return this.following(guideId, () => {
      const guide = withWaiting(childrenOf(this.steps.treeItems(guideId)), shown.filter(isWaiting));
      const before = orderBefore([...known.values()]);
      const order = placeCopy(guide, idsOf(shown), before, placesIn(ids));
      const lasting = this.lasting(ids, known);
      const changed = new Map([...ids].filter(([step]) => !lasting.has(step)));
      // Before the old steps go, or pictures that both show would go with these.
      const copies = this.copy(changed, guideId, null, known);
      const stay = new Set(lasting.values());
      const old = idsOf([...new Set([...shown, ...known.values()])].filter((step) => !stay.has(step)));
      const nested = this.freeNested(guideId, old);
      this.steps.trash(old);
      const files = this.steps.purge(old);
      const link = this.db.prepare('UPDATE steps SET settings = ? WHERE id = ?');
      for (const [{ settings }, copy] of lasting)
        link.run(JSON.stringify({ ...copy.settings, sharedFrom: settings.sharedFrom }), copy.id);
      const successors = successorsIn(ids);
      const setId = wanted[0]!.settings.sharedFrom.guideId;
      keepOthersStillHidden(this.db, setId, guideId, successors, [...copies.keys(), ...idsOf([...stay])]);
      takeOver(this.db, copies);
      retargetLinks(this.db, successors, idsOf([...copies.values()]));
      for (const { id, parentId, updatedAt } of nested)
        if (this.steps.get(parentId!)) this.steps.write(id, { parentId }, updatedAt);
      this.steps.applyPlacements(guideId, placementsFrom(order));
      return files;
    });
  }

  /** The steps that copying anew would leave as they are. Whatever is nested under others is copied with these. */
  private lasting(ids: CopyIds, known: KnownSteps): KnownSteps {
    const successors = successorsIn(ids);
    const isSameCopy = copyComparer(this.db);
    const lasting = new Map<WantedStep, Step>();
    const parents = new Set<string | null>([null]);
    for (const step of ids.keys()) {
      const copy = known.get(step);
      if (
        !copy ||
        copy.deletedAt ||
        !parents.has(step.parentId) ||
        textsOf(relinkStep(step, successors)) !== textsOf(copy) ||
        !isSameCopy(originalOf(step), copy.id) ||
        this.hasLostPictures(copy)
      )
        continue;
      lasting.set(step, copy);
      parents.add(step.id);
    }
    return lasting;
  }

  /** The set may still have them. */
  private hasLostPictures(copy: Step): boolean {
    return [...pictureNames([copy])].some((file) => !existsSync(this.files.pathFor(copy.guideId, file)));
  }

  /** The set has no steps, but may get some back. Its copy waits in the trash and remembers its place. */
  private takeAway(copy: readonly Step[], setId: string): void {
    const { guideId } = copy[0]!;
    const stamp = setStamps(this.db).get(setId)!;
    this.following(guideId, () => {
      const waiting = this.steps.listAll(guideId).filter(isWaiting);
      const guide = withWaiting(childrenOf(this.steps.treeItems(guideId)), waiting);
      this.trash(guideId, idsOf(copy));
      for (const { id } of copy) {
        const step = this.steps.require(id);
        const siblings = listHolding(guide, id);
        const behind = siblings.slice(0, siblings.indexOf(id));
        this.setLink(step, { ...step.settings.sharedFrom!, stamp, behind, leftAt: step.deletedAt! });
      }
    });
  }

  private following<T>(guideId: string, change: () => T): T {
    return transaction(this.db, () => following(this.db, guideId, change));
  }

  /** What the person nested under these steps stays, and takes their place. */
  trash(guideId: string, ids: string[]): void {
    transaction(this.db, () => {
      const order = without(childrenOf(this.steps.treeItems(guideId)), new Set(ids));
      const nested = this.freeNested(guideId, ids);
      this.steps.trash(ids);
      if (nested.length > 0) this.steps.applyPlacements(guideId, placementsFrom(order));
    });
  }

  /** Deletes these steps without the way through the trash. */
  deleteForGood(guideId: string, ids: string[]): UnusedFile[] {
    this.freeNested(guideId, ids);
    this.steps.trash(ids);
    return this.steps.purge(ids);
  }

  /** Takes steps out from under those that go, for they would go along. Answers them as they were. */
  private freeNested(guideId: string, ids: readonly string[]): Step[] {
    const going = new Set<string | null>(ids);
    const nested = this.steps
      .listAll(guideId)
      .filter(({ id, parentId }) => going.has(parentId) && !going.has(id));
    for (const { id, updatedAt } of nested) this.steps.write(id, { parentId: null }, updatedAt);
    return nested;
  }
}

const originalOf = ({ settings }: WantedStep) => settings.sharedFrom.original.id;

const successorsIn = (ids: CopyIds) => new Map([...ids].map(([step, id]) => [originalOf(step), id]));

/** What may name other steps. */
const textsOf = ({ description, settings }: Pick<Step, 'description' | 'settings'>) =>
  JSON.stringify([description, { ...settings, sharedFrom: null }]);

/** The steps of a copy by their ids there, placed as in the set. */
function placesIn(ids: CopyIds): TreeItem[] {
  const parents = new Map([...ids].map(([step, id]) => [step.id, id]));
  return [...ids].map(([{ parentId, orderIndex }, id]) => ({
    id,
    parentId: parents.get(parentId ?? '') ?? null,
    orderIndex,
  }));
}
