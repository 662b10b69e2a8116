import { randomUUID } from 'node:crypto';
import { type Annotation, type BlurMark, isBlur } from '@shared/annotations';
import type { ServedApi } from '@shared/api';
import type { Rect } from '@shared/geometry';
import { placedByHand } from '@shared/guideme/refitStep';
import type { Step } from '@shared/records';
import { SENSITIVE_KINDS } from '@shared/sensitive';
import { missingBlurs } from '@shared/sensitive/missingBlurs';
import { findTextAreas } from '@shared/sensitive/textAreas';
import { transaction } from '../db/database';
import { type HiddenOn, hiddenIn, hiddenOn, hiddenWherever, isCopy, onStep, type Place } from '../db/hidden';
import { hideInSet } from '../db/hideAlso';
import type { StepUses } from './steps';

type BlurOperations = Pick<
  ServedApi['steps'],
  'scan' | 'queuedScans' | 'clearBlurs' | 'ocrWords' | 'redactText' | 'copyAnnotations'
>;

export function stepBlurOperations({ steps, files, scan, notify }: StepUses): BlurOperations {
  /** What a search in the step goes through: the picture that it shows, and the original one that can be restored. */
  const searchedIn = ({ id, imagePath, originalImagePath }: Step): HiddenOn[] =>
    onStep(steps.db, id).filter(
      (on) => on.picture === imagePath || (on.picture === originalImagePath && scan.isHere(on)),
    );

  function setMarks(step: Step, annotations: Annotation[]): void {
    transaction(steps.db, () => {
      const before = step.imagePath && hiddenOn(steps.db, step.id, step.imagePath);
      steps.setImageEdits(step.id, { annotations, crop: step.crop });
      if (before) hideInOriginal(before, originalOf(before));
    });
  }

  /** The same picture in the reusable step that this one is a linked copy of. */
  function originalOf({ stepId, guideId, picture: file }: Place): Place | null {
    const link = steps.get(stepId)?.settings.sharedFrom;
    if (!link) return null;
    const setId = link.guideId;
    // Older copies don't name their step.
    const inSet = link.original ? onStep(steps.db, link.original.id) : hiddenIn(steps.db, setId);
    const isSame = ({ picture }: Place) => files.isSame(picture, setId, file, guideId);
    return inSet.find(({ picture }) => picture === file) ?? inSet.findLast(isSame) ?? null;
  }

  /**
   * What is hidden on a picture since it was as `before` changes the guide. In a linked copy, it is hidden in the reusable
   * steps too, and so in every guide that uses them. What is uncovered in the copy stays hidden there.
   */
  function hideInOriginal(
    { stepId, guideId, picture, blurs: before }: HiddenOn,
    original: Place | null,
  ): void {
    const known = new Set(before.map((blur) => blur.id));
    const { blurs = [] } = hiddenOn(steps.db, stepId, picture) ?? {};
    const added = blurs.filter((blur) => !known.has(blur.id));
    if (added.length === 0) return;
    steps.touchGuides([guideId]);
    if (!original) return;
    const ids = new Set(added.map((blur) => blur.id));
    hideInSet(steps.db, original.guideId, [{ ...original, blurs: added }], ids);
    // Other copies whose picture has another name follow only a new edition.
    if (picture !== original.picture) steps.touchGuides([original.guideId]);
  }

  /**
   * Goes through the pictures of these steps, then through those that they got in the meantime, and through copies that were
   * made of them, in whatever guide. Until it has passed a picture, that may not leave the application. Where a linked copy
   * is gone by then, the reusable step takes its place.
   */
  function* searched(ids: readonly string[]): Generator<[HiddenOn, Place | null]> {
    const { db } = steps;
    const inSteps = () => ids.flatMap((id) => steps.get(id) ?? []).flatMap(searchedIn);
    const wanted = inSteps();
    const pictures = new Set(wanted.map(({ picture }) => picture));
    const setIds = new Set(
      wanted.map(({ stepId, guideId }) => steps.get(stepId)?.settings.sharedFrom?.guideId ?? guideId),
    );
    const copies = [...setIds].flatMap((id) => hiddenWherever(db, id)).filter(({ copyOf }) => copyOf);
    const linked = new Set(copies.map(({ stepId }) => stepId));
    const all = () => [...inSteps(), ...[...pictures].flatMap((picture) => hiddenWherever(db, picture))];
    const keyOf = ({ stepId, picture }: HiddenOn) => `${stepId} ${picture}`;
    // Copies that are older than the search are not hidden with it, but for linked ones that lose their link meanwhile.
    const isOld = ({ stepId }: HiddenOn) => !linked.has(stepId) || ids.includes(stepId);
    const known = new Set(all().filter(isOld).map(keyOf));
    const isNew = (on: HiddenOn) =>
      !known.has(keyOf(on)) && !(linked.has(on.stepId) && isCopy(db, on.stepId)) && known.add(keyOf(on));
    for (let found = wanted; found.length > 0; found = all().filter(isNew)) {
      const originals = found.map(originalOf);
      const passes = found.map(({ picture }) => scan.expectBlurs(picture));
      try {
        for (const [at, place] of found.entries()) {
          const original = originals[at]!;
          const readable = () => {
            const on = hiddenOn(db, place.stepId, place.picture);
            return !original || (on && scan.isHere(on)) ? on : null;
          };
          const on = readable();
          if (on) yield [on, original];
          const instead = original && !readable() && hiddenOn(db, original.stepId, original.picture);
          if (instead) yield [instead, null];
          passes[at]!();
        }
      } finally {
        for (const pass of passes) pass();
      }
    }
  }

  /** Not so in the trash, and for a picture that has yet to be restored. */
  function isSeen({ stepId, picture }: HiddenOn): boolean {
    const step = steps.get(stepId);
    return step?.imagePath === picture && step.deletedAt === null;
  }

  /** One that cannot be read keeps no other from being searched. It is a failure only where people see it. */
  async function inEach(
    ids: readonly string[],
    search: (on: HiddenOn, original: Place | null) => Promise<void>,
  ): Promise<void> {
    const failures: unknown[] = [];
    for (const [on, original] of searched(ids))
      await search(on, original).catch((error) => isSeen(on) && failures.push(error));
    if (failures.length > 0) throw failures[0];
  }

  return {
    async scan(ids, everyKind) {
      const kinds = everyKind ? SENSITIVE_KINDS.map(({ kind }) => kind) : undefined;
      const answer = { scanned: 0, blurred: 0 };
      try {
        await inEach(ids, async (on, original) => {
          const blurred = await scan.scan(on.stepId, true, kinds, on.picture);
          hideInOriginal(on, original);
          if (!isSeen(on)) return;
          answer.blurred += blurred;
          answer.scanned++;
        });
      } finally {
        notify(answer);
      }
      return answer;
    },

    queuedScans: (guideId) => scan.queuedIn(guideId),

    clearBlurs(ids) {
      let removed = 0;
      for (const id of ids) {
        const step = steps.get(id);
        const kept = step?.annotations.filter((mark) => !isBlur(mark)) ?? [];
        if (!step || kept.length === step.annotations.length) continue;
        removed += step.annotations.length - kept.length;
        setMarks(step, kept);
      }
      return removed > 0 ? notify(removed) : 0;
    },

    ocrWords: (id) => scan.realWords(id),

    async redactText(ids, query, { mode, search = '', ...options }) {
      const answer = { steps: 0, blurred: 0 };
      let changed = false;
      try {
        await inEach(ids, async (place, original) => {
          const areas = await scan.areasOf(place, (lines) => findTextAreas(lines, query, options));
          // Read after the wait, so that marks made meanwhile stay.
          const on = hiddenOn(steps.db, place.stepId, place.picture);
          const blurs = missingBlurs(
            areas.map((area) => manualBlur(area, mode, search)),
            on?.blurs ?? [],
          );
          if (!on || blurs.length === 0) return;
          transaction(steps.db, () => {
            scan.hideOn(on, blurs);
            hideInOriginal(on, original);
          });
          changed = true;
          if (!isSeen(on)) return;
          answer.steps++;
          answer.blurred += blurs.length;
        });
      } finally {
        if (changed) notify(answer);
      }
      return answer;
    },

    copyAnnotations(sourceId, annotationIds, targetIds) {
      const marks = steps.require(sourceId).annotations;
      const picked = marks.filter((mark) => annotationIds.includes(mark.id)).map(placedByHand);
      const targets = [...new Set(targetIds)]
        .filter((id) => id !== sourceId)
        .map((id) => steps.get(id))
        .filter((step) => step !== null);
      for (const target of targets) {
        setMarks(target, [...target.annotations, ...picked.map((mark) => ({ ...mark, id: randomUUID() }))]);
      }
      return targets.length > 0 ? notify(targets.length) : 0;
    },
  };
}

function manualBlur({ x, y, width, height }: Rect, mode: BlurMark['mode'], search: string): BlurMark {
  const id = search + randomUUID().slice(search.length);
  return { kind: 'blur', id, x, y, width, height, reason: 'manual', ...(mode && { mode }) };
}
