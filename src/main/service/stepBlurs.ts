import { randomUUID } from 'node:crypto';
import { type BlurMark, isBlur } from '@shared/annotations';
import type { ServedApi } from '@shared/api';
import type { Rect } from '@shared/geometry';
import { placedByHand } from '@shared/guideme/refitStep';
import { SENSITIVE_KINDS } from '@shared/sensitive';
import { missingBlurs } from '@shared/sensitive/missingBlurs';
import { findTextAreas } from '@shared/sensitive/textAreas';
import { type HiddenOn, hiddenOn, onStep } from '../db/hidden';
import { nameElsewhere } from '../db/stepCopies';
import type { StepUses } from './steps';

type BlurOperations = Pick<
  ServedApi['steps'],
  'scan' | 'queuedScans' | 'clearBlurs' | 'ocrWords' | 'redactText' | 'copyAnnotations'
>;

export function stepBlurOperations({ steps, scan, followSets, notify }: StepUses): BlurOperations {
  /**
   * What a search in a step goes through: every picture that it shows or has shown, as versions may bring them back. Those
   * that a linked step has from its set are searched there.
   */
  function searchedIn(id: string): HiddenOn[] {
    const original = steps.get(id)?.settings.sharedFrom?.original?.id ?? '';
    // An earlier picture may be gone. Without the present one, nobody knows what the step shows.
    const isHere = (on: HiddenOn) => isSeen(on) || scan.isHere(on);
    const inSet = steps.get(original) ? onStep(steps.db, original).filter(isHere) : [];
    const known = new Set(inSet.map((on) => nameElsewhere(on.guideId, on.picture)));
    return [...inSet, ...onStep(steps.db, id).filter((on) => !known.has(on.picture) && isHere(on))];
  }

  /** Not so in the trash, and for a picture that has yet to be restored. */
  function isSeen({ stepId, picture }: HiddenOn): boolean {
    const step = steps.get(stepId);
    return step?.imagePath === picture && step.deletedAt === null;
  }

  /** A search in a picture also hides what it finds in those that were turned from it, which may be the shown one. */
  function shownBlurs({ stepId }: HiddenOn): number {
    const { deletedAt = '', annotations = [] } = steps.get(stepId) ?? {};
    return deletedAt === null ? annotations.filter(isBlur).length : 0;
  }

  /**
   * Searches the pictures of these steps, then those that they got in the meantime. Until it has passed a picture, that may
   * not leave the application. One that cannot be read keeps no other from being searched, and is a failure only where
   * people see it.
   */
  async function inEach(ids: readonly string[], search: (on: HiddenOn) => Promise<void>): Promise<void> {
    const seen = new Set<string>();
    const failures: unknown[] = [];
    const isNew = ({ stepId, picture }: HiddenOn) =>
      !seen.has(`${stepId} ${picture}`) && seen.add(`${stepId} ${picture}`);
    const left = () => ids.flatMap(searchedIn).filter(isNew);
    for (let found = left(); found.length > 0; found = left()) {
      const passes = found.map(({ picture }) => scan.expectBlurs(picture));
      try {
        for (const [at, on] of found.entries()) {
          await search(on).catch((error) => isSeen(on) && failures.push(error));
          passes[at]!();
        }
      } finally {
        for (const pass of passes) pass();
      }
    }
    followSets();
    if (failures.length > 0) throw failures[0];
  }

  return {
    async scan(ids, everyKind) {
      const kinds = everyKind ? SENSITIVE_KINDS.map(({ kind }) => kind) : undefined;
      const answer = { scanned: 0, blurred: 0 };
      try {
        await inEach(ids, async (on) => {
          const before = shownBlurs(on);
          await scan.scan(on.stepId, true, kinds, on.picture);
          answer.blurred += shownBlurs(on) - before;
          if (isSeen(on)) answer.scanned++;
        });
      } finally {
        notify(answer);
      }
      return answer;
    },

    queuedScans: (guideId) => scan.queuedIn(guideId),

    clearBlurs(ids) {
      let removed = 0;
      for (const { id, annotations, crop, settings } of ids.flatMap((id) => steps.get(id) ?? [])) {
        const kept = annotations.filter((mark) => !isBlur(mark));
        if (settings.sharedFrom || kept.length === annotations.length) continue;
        removed += annotations.length - kept.length;
        steps.setImageEdits(id, { annotations: kept, crop });
      }
      return removed > 0 ? notify(removed) : 0;
    },

    ocrWords: (id) => scan.realWords(id),

    async redactText(ids, query, { mode, search = '', ...options }) {
      const found = new Set<string>();
      let blurred = 0;
      let changed = false;
      try {
        await inEach(ids, async (place) => {
          const areas = await scan.areasOf(place, (lines) => findTextAreas(lines, query, options));
          // Read after the wait, so that marks made meanwhile stay.
          const on = hiddenOn(steps.db, place.stepId, place.picture);
          const blurs = missingBlurs(
            areas.map((area) => manualBlur(area, mode, search)),
            on?.blurs ?? [],
          );
          if (!on || blurs.length === 0) return;
          const before = shownBlurs(on);
          scan.hideOn(on, blurs);
          changed = true;
          const added = shownBlurs(on) - before;
          if (added > 0) found.add(on.stepId);
          blurred += added;
        });
      } finally {
        if (changed) notify(null);
      }
      return { steps: found.size, blurred };
    },

    copyAnnotations(sourceId, annotationIds, targetIds) {
      const marks = steps.require(sourceId).annotations;
      const picked = marks.filter((mark) => annotationIds.includes(mark.id)).map(placedByHand);
      const targets = [...new Set(targetIds)]
        .filter((id) => id !== sourceId)
        .flatMap((id) => steps.get(id) ?? [])
        .filter(({ settings }) => !settings.sharedFrom);
      for (const { id, annotations, crop } of targets) {
        const copies = picked.map((mark) => ({ ...mark, id: randomUUID() }));
        steps.setImageEdits(id, { annotations: [...annotations, ...copies], crop });
      }
      return targets.length > 0 ? notify(targets.length) : 0;
    },
  };
}

function manualBlur({ x, y, width, height }: Rect, mode: BlurMark['mode'], search: string): BlurMark {
  const id = search + randomUUID().slice(search.length);
  return { kind: 'blur', id, x, y, width, height, reason: 'manual', ...(mode && { mode }) };
}
