import { randomUUID } from 'node:crypto';
import { type Annotation, type BlurMark, isBlur } from '@shared/annotations';
import type { ServedApi } from '@shared/api';
import type { Rect } from '@shared/geometry';
import type { Step } from '@shared/records';
import { findTextAreas } from '@shared/sensitive/textAreas';
import { transaction } from '../db/database';
import type { StepUses } from './steps';

type BlurOperations = Pick<
  ServedApi['steps'],
  'scan' | 'queuedScans' | 'clearBlurs' | 'ocrWords' | 'redactText' | 'copyAnnotations'
>;

export function stepBlurOperations({ steps, scan, notify }: StepUses): BlurOperations {
  /** Sync and approval tell by the guide's change time that it looks different. */
  function setMarks(step: Step, annotations: Annotation[]): void {
    transaction(steps.db, () => {
      steps.setAnnotations(step.id, annotations);
      scan.blursChanged(step.id, step.annotations.filter(isBlur));
      steps.touchGuides([step.guideId]);
      hideInSet(step);
    });
  }

  /**
   * A linked copy is replaced when its reusable steps change, so they hide what was hidden in it since it was `before`.
   * They don't count as changed: the copy would be replaced at once, and undoing would bring nothing back.
   */
  function hideInSet(before: Step): void {
    const setId = before.settings.sharedFrom?.guideId;
    const copy = setId && steps.get(before.id);
    if (!copy) return;
    const known = new Set(before.annotations.map((mark) => mark.id));
    const added = copy.annotations.filter(isBlur).filter((blur) => !known.has(blur.id));
    for (const original of added.length > 0 ? steps.list(setId) : []) {
      const missing = added.filter((blur) => !original.annotations.some((mark) => isBlurOf(mark, blur)));
      if (original.imagePath !== copy.imagePath || missing.length === 0) continue;
      steps.setAnnotations(original.id, [...original.annotations, ...missing]);
      scan.blursChanged(original.id, original.annotations.filter(isBlur));
    }
  }

  return {
    async scan(ids) {
      const answer = { scanned: 0, blurred: 0 };
      for (const id of ids) {
        const step = steps.get(id);
        if (!step?.imagePath) continue;
        answer.blurred += await scan.scan(id, true);
        answer.scanned++;
        hideInSet(step);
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

    async redactText(ids, query, options) {
      const answer = { steps: 0, blurred: 0 };
      try {
        for (const id of ids) {
          if (!steps.get(id)?.imagePath) continue;
          const areas = findTextAreas(await scan.realWords(id), query, options);
          // Read after the wait, so that marks made meanwhile stay.
          const step = steps.get(id);
          if (!step) continue;
          const blurs = areas.filter((area) => !step.annotations.some((mark) => isBlurOf(mark, area)));
          if (blurs.length === 0) continue;
          setMarks(step, [...step.annotations, ...blurs.map(manualBlur)]);
          answer.steps++;
          answer.blurred += blurs.length;
        }
      } finally {
        if (answer.blurred > 0) notify(answer);
      }
      return answer;
    },

    copyAnnotations(sourceId, annotationIds, targetIds) {
      const picked = steps.require(sourceId).annotations.filter((mark) => annotationIds.includes(mark.id));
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

function isBlurOf(mark: Annotation, { x, y, width, height }: Rect): boolean {
  return isBlur(mark) && mark.x === x && mark.y === y && mark.width === width && mark.height === height;
}

function manualBlur({ x, y, width, height }: Rect): BlurMark {
  return { kind: 'blur', id: randomUUID(), x, y, width, height, reason: 'manual' };
}
