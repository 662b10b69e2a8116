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
import { hideInSet } from '../db/hideAlso';
import type { StepUses } from './steps';

/** The page hides what it finds in the words a moment later. */
const PAGE_ANSWER_MS = 300;

type BlurOperations = Pick<
  ServedApi['steps'],
  'scan' | 'queuedScans' | 'clearBlurs' | 'ocrWords' | 'redactText' | 'copyAnnotations'
>;

export function stepBlurOperations({ steps, files, scan, notify }: StepUses): BlurOperations {
  function setMarks(step: Step, annotations: Annotation[]): void {
    transaction(steps.db, () => {
      steps.setImageEdits(step.id, { annotations, crop: step.crop });
      hideInOriginals(step);
    });
  }

  /**
   * What is hidden in a linked copy since it was `before` is hidden in its reusable steps too, and so in every guide that
   * uses them. What is uncovered in it stays hidden there.
   */
  function hideInOriginals({ id, settings, annotations: before }: Step): void {
    const setId = settings.sharedFrom?.guideId;
    const copy = steps.get(id);
    if (!setId || !copy?.imagePath) return;
    const known = new Set(before.map((mark) => mark.id));
    const added = copy.annotations.filter(isBlur).filter((blur) => !known.has(blur.id));
    if (added.length === 0) return;
    const pictures = steps.list(setId).flatMap(({ imagePath }) => imagePath ?? []);
    const picture = pictures.includes(copy.imagePath)
      ? copy.imagePath
      : pictures.find((file) => files.isSame(file, setId, copy.imagePath!, copy.guideId));
    if (!picture) return;
    const place = { stepId: settings.sharedFrom?.original?.id ?? '', picture };
    hideInSet(steps.db, setId, [{ ...place, blurs: added }], new Set(added.map((blur) => blur.id)));
    // Other copies whose picture has another name follow only a new edition.
    if (picture !== copy.imagePath) steps.touchGuides([setId]);
  }

  /**
   * Goes through these steps, then through their copies made in the meantime: those of a reusable set take the place of the
   * steps it was made of. Until it has passed a picture, that may not leave the application.
   */
  function* searched(ids: readonly string[]): Generator<string> {
    const wanted = ids.flatMap((id) => steps.get(id) ?? []).filter(({ imagePath }) => imagePath);
    const guideIds = new Set(wanted.map(({ guideId }) => guideId));
    const pictures = new Set(wanted.map(({ imagePath }) => imagePath));
    const inGuides = () => [...guideIds].flatMap((id) => steps.list(id));
    const known = new Set(inGuides().map(({ id }) => id));
    const newCopies = () => {
      const added = inGuides().filter(({ id }) => !known.has(id));
      for (const { id } of added) known.add(id);
      return added.filter(({ imagePath }) => pictures.has(imagePath));
    };
    for (let found = wanted; found.length > 0; found = newCopies()) {
      const passes = found.map(({ imagePath }) => scan.expectBlurs(imagePath!));
      try {
        for (const [at, { id }] of found.entries()) {
          yield id;
          passes[at]!();
        }
      } finally {
        for (const pass of passes) pass();
      }
    }
  }

  return {
    async scan(ids, everyKind) {
      const kinds = everyKind ? SENSITIVE_KINDS.map(({ kind }) => kind) : undefined;
      const answer = { scanned: 0, blurred: 0 };
      for (const id of searched(ids)) {
        const step = steps.get(id);
        if (!step?.imagePath) continue;
        answer.blurred += await scan.scan(id, true, kinds);
        answer.scanned++;
        hideInOriginals(step);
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

    async ocrWords(id) {
      const picture = steps.get(id)?.imagePath;
      const pass = picture ? scan.expectBlurs(picture) : () => {};
      try {
        return await scan.realWords(id);
      } finally {
        setTimeout(pass, PAGE_ANSWER_MS).unref();
      }
    },

    async redactText(ids, query, options) {
      const answer = { steps: 0, blurred: 0 };
      let changed = false;
      try {
        for (const id of searched(ids)) {
          const areas = await scan.areasOf(id, (lines) => findTextAreas(lines, query, options));
          // Read after the wait, so that marks made meanwhile stay.
          const step = steps.get(id);
          if (!step) continue;
          const blurs = missingBlurs(areas.map(manualBlur), step.annotations.filter(isBlur));
          if (blurs.length === 0) continue;
          setMarks(step, [...step.annotations, ...blurs]);
          changed = true;
          // Nobody sees those in the trash.
          if (step.deletedAt) continue;
          answer.steps++;
          answer.blurred += blurs.length;
        }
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

function manualBlur({ x, y, width, height }: Rect): BlurMark {
  return { kind: 'blur', id: randomUUID(), x, y, width, height, reason: 'manual' };
}
