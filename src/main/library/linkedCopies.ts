import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { isDeepStrictEqual } from 'node:util';
import type { Lists } from '@shared/applyOrder';
import type { SharedStepLink, Step } from '@shared/records';
import { relinkStep } from '@shared/stepLinks';
import { childrenOf, flattenSteps, placementsFrom, type TreeItem } from '@shared/steptree';
import { pictureNames } from '@shared/transfer/package/guidePackage';
import { copyPlaceholders } from '../db/copyPlaceholders';
import { idInCopy } from '../db/copyStepRows';
import { type Db, transaction } from '../db/database';
import { hiddenOn, mergeHidden, onStep, withBlursOf } from '../db/hidden';
import { editedAt, setStamps } from '../db/setStamps';
import { nameElsewhere } from '../db/stepCopies';
import type { StepRepo } from '../db/steps';
import { following } from '../sync/links';
import { copyKeys, isOf, orderBefore } from './compareCopy';
import type { GuideFiles } from './files';
import { placeCopy, without } from './placeCopy';
import { sameSteps } from './sameSteps';

export const idsOf = (steps: readonly Pick<Step, 'id'>[]) => steps.map((step) => step.id);

/** A step of a set, with its link and its id in a copy. */
interface Wanted {
  id: string;
  original: Step;
  link: SharedStepLink;
}

/**
 * The copies of reusable steps in the guides that use them. Each step of a copy takes over what its step of the set shows, in
 * place: links, choices, versions and approvals know it by its id.
 */
export class LinkedCopies {
  constructor(
    private readonly db: Db,
    private readonly steps: StepRepo,
    private readonly files: GuideFiles,
  ) {}

  /** Answers the new steps' ids, each before its substeps. */
  insert(setId: string, guideId: string, after: string | null, insertId: string): string[] {
    return transaction(this.db, () => {
      const wanted = this.wanted(setId, insertId, []);
      const guide = childrenOf(this.steps.treeItems(guideId));
      const siblings = [...guide.values()].find((list) => list.includes(after ?? '')) ?? guide.get(null)!;
      const copy = childrenOf(placesIn(wanted));
      siblings.splice(after ? siblings.indexOf(after) + 1 : siblings.length, 0, ...copy.get(null)!);
      for (const [parent, list] of copy) if (parent) guide.set(parent, list);
      this.write(guideId, wanted);
      this.steps.applyPlacements(guideId, placementsFrom(guide));
      return idsOf(wanted);
    });
  }

  /** What a copy is to show, each step before its substeps. */
  private wanted(setId: string, insertId: string, copy: readonly Step[]): Wanted[] {
    const stamp = setStamps(this.db).get(setId)!;
    const originals = new Map(this.steps.list(setId).map((step) => [step.id, step]));
    const set = flattenSteps([...originals.values()]).map(({ id, parentId }, orderIndex) => {
      const original = { id, parentId, orderIndex };
      const step = originals.get(id)!;
      const settings = { ...step.settings, sharedFrom: { guideId: setId, insertId, stamp, original } };
      return { ...step, id: idInCopy({ insertId }, id), settings };
    });
    const known = sameSteps(set, copy, copyKeys(set, copy));
    const freeId = (id: string) => (this.steps.get(id) ? randomUUID() : id);
    return set.map((step) => {
      const link = step.settings.sharedFrom;
      return { id: known.get(step)?.id ?? freeId(step.id), original: originals.get(link.original.id)!, link };
    });
  }

  /** Has steps of a guide be a copy of these steps of a new set, which were made of them. */
  link(ids: readonly string[], originals: readonly string[]): void {
    const links = this.wanted(this.steps.guideOf(originals), randomUUID(), []);
    for (const { original, link: sharedFrom } of links)
      this.steps.update(ids[originals.indexOf(original.id)]!, { settings: { sharedFrom } });
  }

  /** Answers whether the guide shows anything else now. A set without steps leaves the copy as it is, but for what it hides. */
  refresh(guideId: string, insertId: string, setId: string): boolean {
    const copy = this.steps.listAll(guideId).filter(isOf(insertId));
    // Another computer has a later edition. Two would go on sending each other their own.
    const edition = editedAt(setStamps(this.db).get(setId));
    const isOlder = copy.some(({ settings }) => editedAt(settings.sharedFrom!.stamp) > edition);
    return transaction(this.db, () =>
      following(
        this.db,
        guideId,
        () => {
          const hidesMore = copy.filter((step) => this.followHidden(step)).length > 0;
          const wanted = this.wanted(setId, insertId, copy);
          const live = copy.filter((step) => !step.deletedAt);
          const isChanged = wanted.length > 0 && live.length > 0 && this.replace(guideId, live, wanted);
          if (hidesMore || isChanged) this.steps.touchGuides([guideId]);
          return hidesMore || isChanged;
        },
        isOlder,
      ),
    );
  }

  /** On all pictures that the set's step has shown: a version may bring them back. */
  private followHidden({ id, guideId, settings: { sharedFrom: link } }: Step): boolean {
    const inSet = link?.original ? onStep(this.db, link.original.id) : [];
    const news = inSet.filter((on) => {
      const picture = nameElsewhere(on.guideId, on.picture);
      return mergeHidden(this.db, { ...on, stepId: id, guideId, picture });
    });
    return this.steps.showHidden(id) || news.length > 0;
  }

  private replace(guideId: string, live: readonly Step[], wanted: readonly Wanted[]): boolean {
    const guide = childrenOf(this.steps.treeItems(guideId));
    const ids = new Set(idsOf(wanted));
    const kept = live.filter(({ id }) => ids.has(id));
    const order = placeCopy(guide, idsOf(live), orderBefore(kept), placesIn(wanted));
    const isChanged = this.write(guideId, wanted);
    const gone = idsOf(live.filter(({ id }) => !ids.has(id)));
    // The set may have them back.
    if (gone.length > 0) this.trash(guideId, gone);
    const isMoved = !isSameOrder(guide, order);
    if (isMoved) this.steps.applyPlacements(guideId, placementsFrom(order));
    return isChanged || gone.length > 0 || isMoved;
  }

  /** Answers whether anything changed that can be seen. */
  private write(guideId: string, wanted: readonly Wanted[]): boolean {
    const ids = new Map(wanted.map(({ id, original }) => [original.id, id]));
    const now = this.steps.clock();
    const add = this.db.prepare(
      `INSERT INTO steps (id, guide_id, order_index, created_at, updated_at) VALUES (?, ?, 0, ?, ?)
       ON CONFLICT (id) DO NOTHING`,
    );
    const originals = wanted.map(({ original }) => original);
    let isChanged = copyPlaceholders(this.steps, originals, guideId);
    for (const { id, original, link } of wanted) {
      const isNew = add.run(id, guideId, now, now).changes > 0;
      const { settings: own, ...step } = this.steps.require(id);
      this.followHidden({ ...step, settings: { ...own, sharedFrom: link } });
      const { settings, ...shown } = this.contentFor(step, relinkStep(original, ids));
      const isShown =
        isDeepStrictEqual({ ...step, ...shown }, step) &&
        isDeepStrictEqual({ ...own, sharedFrom: null }, { ...settings, sharedFrom: null });
      if (isShown && isDeepStrictEqual(own.sharedFrom, link)) continue;
      const linked = { settings: { ...settings, sharedFrom: link } };
      if (isShown) this.steps.write(id, linked, step.updatedAt);
      else this.steps.write(id, { ...shown, ...linked, ...this.textFor(step, original, shown) }, now);
      isChanged ||= isNew || !isShown;
    }
    return isChanged;
  }

  /** What a step of the copy shows, whose pictures may have other names in its guide. */
  private contentFor({ id, guideId }: Pick<Step, 'id' | 'guideId'>, original: Step) {
    const nameOf = (file: string) => nameElsewhere(original.guideId, file);
    for (const file of pictureNames([original])) {
      if (existsSync(this.files.pathFor(guideId, nameOf(file)))) continue;
      this.files.copyFile(original.guideId, guideId, file, nameOf(file));
    }
    const { title, description, status, skipped, crop, click, capture, settings } = original;
    const imagePath = original.imagePath && nameOf(original.imagePath);
    const originalImagePath = original.originalImagePath && nameOf(original.originalImagePath);
    const marks = original.annotations.map((mark) =>
      mark.kind === 'image' ? { ...mark, file: nameOf(mark.file) } : mark,
    );
    const known = imagePath && hiddenOn(this.db, id, imagePath);
    const annotations = known ? withBlursOf(known, marks) : marks;
    const texts = { title, description, status, skipped, settings, deletedAt: null };
    return { ...texts, imagePath, originalImagePath, annotations, crop, click, capture };
  }

  /** Another picture comes with its text, or it would have to be read again. */
  private textFor(step: Pick<Step, 'imagePath'>, { id, ocrText }: Step, shown: Pick<Step, 'imagePath'>) {
    return step.imagePath === shown.imagePath ? {} : { ocrText, ocrWords: this.steps.ocrWords(id) };
  }

  unlink(ids: string[]): void {
    this.steps.updateMany(ids, { settings: { sharedFrom: null } });
  }

  /** What the person nested under these steps stays, and takes their place. */
  trash(guideId: string, ids: string[]): void {
    transaction(this.db, () => {
      const order = without(childrenOf(this.steps.treeItems(guideId)), new Set(ids));
      const hasNested = this.freeNested(guideId, ids);
      this.steps.trash(ids);
      if (hasNested) this.steps.applyPlacements(guideId, placementsFrom(order));
    });
  }

  /** Takes steps out from under those that go, for they would go along. Answers whether there were any. */
  private freeNested(guideId: string, ids: readonly string[]): boolean {
    const going = new Set<string | null>(ids);
    const nested = this.steps
      .listAll(guideId)
      .filter(({ id, parentId }) => going.has(parentId) && !going.has(id));
    for (const { id, updatedAt } of nested) this.steps.write(id, { parentId: null }, updatedAt);
    return nested.length > 0;
  }
}

const isSameOrder = (a: Lists, b: Lists): boolean => isDeepStrictEqual(placementsFrom(a), placementsFrom(b));

/** The steps of a copy by their ids there, placed as in the set. */
function placesIn(wanted: readonly Wanted[]): TreeItem[] {
  const ids = new Map(wanted.map(({ id, original }) => [original.id, id]));
  return wanted.map(({ id, link }) => {
    const { parentId, orderIndex } = link.original!;
    return { id, parentId: ids.get(parentId ?? '') ?? null, orderIndex };
  });
}
