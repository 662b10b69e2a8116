import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { isDeepStrictEqual } from 'node:util';
import type { SharedStepLink, Step } from '@shared/records';
import { relinkStep } from '@shared/stepLinks';
import { childrenOf, placementsFrom, type TreeItem } from '@shared/steptree';
import { copyPlaceholders } from '../db/copyPlaceholders';
import { idInCopy } from '../db/copyStepRows';
import { type Db, transaction } from '../db/database';
import { hiddenOn, mergeHidden, onStep, withBlursOf } from '../db/hidden';
import { isLaterEdition, setStamps } from '../db/setStamps';
import { nameElsewhere } from '../db/stepCopies';
import type { StepRepo } from '../db/steps';
import { following } from '../db/syncState';
import { copyKeys, isOf, orderBefore } from './compareCopy';
import type { GuideFiles } from './files';
import { placeCopy, without } from './placeCopy';
import { sameSteps } from './sameSteps';

/*
 * A linked copy is a reusable set as another guide shows it. It follows the set by itself, which sync counts as no edit:
 *
 * - The edition of the set on this computer wins, even over a later one that the copy has followed on another computer. Going
 *   back to an earlier edition is not sent, or the two would go on sending each other their own.
 * - The set decides which steps there are and what they show. What it hides is hidden in the copy too. Nobody edits a copy in
 *   its guide, as the next change of the set would undo that.
 * - The guide decides where the steps stand, and keeps its own between and under them. A step moves there only when it has
 *   moved within the set.
 * - A step that is gone from the set goes to the guide's trash, while the guide's own under it stay. It comes back when the
 *   set has it again. A set without any steps leaves its copies as they are.
 *
 * A step of a copy keeps its id, by which links, choices, versions and approvals know it.
 */

export const idsOf = (steps: readonly Pick<Step, 'id'>[]) => steps.map((step) => step.id);

/** A step of a set, with its id and its link in a copy. */
interface SetStep {
  id: string;
  original: Step;
  link: SharedStepLink;
}

export class LinkedCopies {
  constructor(
    private readonly db: Db,
    private readonly steps: StepRepo,
    private readonly files: GuideFiles,
  ) {}

  /** Has a copy follow its set. Answers whether the guide shows anything else now. */
  refresh(guideId: string, insertId: string, setId: string): boolean {
    const copy = this.steps.listAll(guideId).filter(isOf(insertId));
    const stamp = setStamps(this.db).get(setId);
    const isUnsent = copy.some(({ settings }) => isLaterEdition(settings.sharedFrom!.stamp, stamp));
    const change = () => {
      const hidesMore = copy.filter((step) => this.hide(step, step.settings.sharedFrom!)).length > 0;
      const live = copy.filter((step) => !step.deletedAt);
      const set = this.stepsOf(setId, insertId, copy);
      const isChanged = live.length > 0 && set.length > 0 && this.follow(guideId, live, set);
      if (hidesMore || isChanged) this.steps.touchGuides([guideId]);
      return hidesMore || isChanged;
    };
    return transaction(this.db, () => following(this.db, guideId, change, isUnsent));
  }

  /** Answers whether anything changed that can be seen. */
  private follow(guideId: string, live: readonly Step[], set: readonly SetStep[]): boolean {
    const before = childrenOf(this.steps.treeItems(guideId));
    const isChanged = this.show(guideId, set);

    const ids = new Set(idsOf(set));
    const stay = live.filter(({ id }) => ids.has(id));
    const after = placeCopy(before, idsOf(live), orderBefore(stay), placesIn(set));
    const isMoved = !isDeepStrictEqual(placementsFrom(before), placementsFrom(after));

    const gone = live.filter(({ id }) => !ids.has(id));
    if (gone.length > 0) this.trash(guideId, idsOf(gone));
    if (isMoved) this.steps.applyPlacements(guideId, placementsFrom(after));
    return isChanged || gone.length > 0 || isMoved;
  }

  /** The steps of a set, each before its substeps. Those that the copy has, if only in its trash, keep their ids there. */
  private stepsOf(setId: string, insertId: string, copy: readonly Step[]): SetStep[] {
    const stamp = setStamps(this.db).get(setId)!;
    const originals = new Map(this.steps.list(setId).map((step) => [step.id, step]));
    const set = placementsFrom(childrenOf([...originals.values()])).map((original) => {
      const step = originals.get(original.id)!;
      const settings = { ...step.settings, sharedFrom: { guideId: setId, insertId, stamp, original } };
      return { ...step, id: idInCopy({ insertId }, original.id), settings };
    });
    const known = sameSteps(set, copy, copyKeys(set, copy));
    const freeId = (id: string) => (this.steps.get(id) ? randomUUID() : id);
    return set.map((step) => {
      const link = step.settings.sharedFrom;
      return { id: known.get(step)?.id ?? freeId(step.id), original: originals.get(link.original.id)!, link };
    });
  }

  /** Has the guide show these steps as their set does. Answers whether anything changed that can be seen. */
  private show(guideId: string, set: readonly SetStep[]): boolean {
    const ids = new Map(set.map(({ id, original }) => [original.id, id]));
    const now = this.steps.clock();
    const originals = set.map(({ original }) => original);
    let isChanged = copyPlaceholders(this.steps, originals, guideId);
    for (const { id, original, link } of set) {
      const isNew = this.steps.addBlank(id, guideId);
      const step = this.steps.require(id);
      this.hide(step, link);
      const linked = { ...original, settings: { ...original.settings, sharedFrom: link } };
      const shown = this.contentFor(step, relinkStep(linked, ids));
      const after = { ...step, ...shown };
      const isSame = isDeepStrictEqual(unlinked(after), unlinked(step));
      // Another picture comes with its text, or it would have to be read again.
      const text = shown.imagePath !== step.imagePath && {
        ocrText: original.ocrText,
        ocrWords: this.steps.ocrWords(original.id),
      };
      if (!isSame) this.steps.write(id, { ...shown, ...text }, now);
      else if (!isDeepStrictEqual(after, step))
        this.steps.write(id, { settings: shown.settings }, step.updatedAt);
      isChanged ||= isNew || !isSame;
    }
    return isChanged;
  }

  /** What the step of the copy shows, whose pictures may have other names in its guide. */
  private contentFor({ id, guideId }: Step, original: Step) {
    const take = (file: string) => {
      const name = nameElsewhere(original.guideId, file);
      if (!existsSync(this.files.pathFor(guideId, name)))
        this.files.copyFile(original.guideId, guideId, file, name);
      return name;
    };
    const { title, description, status, skipped, crop, click, capture, settings } = original;
    const imagePath = original.imagePath && take(original.imagePath);
    const originalImagePath = original.originalImagePath && take(original.originalImagePath);
    const marks = original.annotations.map((mark) =>
      mark.kind === 'image' ? { ...mark, file: take(mark.file) } : mark,
    );
    const known = imagePath && hiddenOn(this.db, id, imagePath);
    const annotations = known ? withBlursOf(known, marks) : marks;
    const texts = { title, description, status, skipped, settings, deletedAt: null };
    return { ...texts, imagePath, originalImagePath, annotations, crop, click, capture };
  }

  /** Hides what the set does, on all pictures that its step has shown: a version may bring them back. */
  private hide({ id, guideId }: Step, { original }: SharedStepLink): boolean {
    const inSet = original ? onStep(this.db, original.id) : [];
    const news = inSet.filter((on) => {
      const picture = nameElsewhere(on.guideId, on.picture);
      return mergeHidden(this.db, { ...on, stepId: id, guideId, picture });
    });
    return this.steps.showBlurs(id) || news.length > 0;
  }

  /** What the guide has nested under these steps stays, and takes their place. */
  trash(guideId: string, ids: string[]): void {
    transaction(this.db, () => {
      const order = without(childrenOf(this.steps.treeItems(guideId)), new Set(ids));
      const going = new Set<string | null>(ids);
      const nested = this.steps
        .listAll(guideId)
        .filter(({ id, parentId }) => going.has(parentId) && !going.has(id));
      for (const { id, updatedAt } of nested) this.steps.write(id, { parentId: null }, updatedAt);
      this.steps.trash(ids);
      if (nested.length > 0) this.steps.applyPlacements(guideId, placementsFrom(order));
    });
  }

  /** Answers the new steps' ids, each before its substeps. */
  insert(setId: string, guideId: string, after: string | null, insertId: string): string[] {
    return transaction(this.db, () => {
      const set = this.stepsOf(setId, insertId, []);
      const guide = childrenOf(this.steps.treeItems(guideId));
      const siblings = [...guide.values()].find((list) => list.includes(after ?? '')) ?? guide.get(null)!;
      const copy = childrenOf(placesIn(set));
      siblings.splice(after ? siblings.indexOf(after) + 1 : siblings.length, 0, ...copy.get(null)!);
      for (const [parent, list] of copy) if (parent) guide.set(parent, list);
      this.show(guideId, set);
      this.steps.applyPlacements(guideId, placementsFrom(guide));
      return idsOf(set);
    });
  }

  /** Has steps of a guide be a copy of these steps of a new set, which were made of them. */
  link(ids: readonly string[], originals: readonly string[]): void {
    for (const { original, link } of this.stepsOf(this.steps.guideOf(originals), randomUUID(), []))
      this.steps.update(ids[originals.indexOf(original.id)]!, { settings: { sharedFrom: link } });
  }
}

/** A new link alone changes nothing that can be seen. */
const unlinked = (step: Step): Step => ({ ...step, settings: { ...step.settings, sharedFrom: null } });

/** The steps by their ids in the copy, placed as in the set. */
function placesIn(set: readonly SetStep[]): TreeItem[] {
  const ids = new Map(set.map(({ id, original }) => [original.id, id]));
  return set.map(({ id, link }) => {
    const { parentId, orderIndex } = link.original!;
    return { id, parentId: ids.get(parentId ?? '') ?? null, orderIndex };
  });
}
