import { type BlurMark, isBlur } from '@shared/annotations';
import { isDrawnBlur } from '@shared/guideme/refitStep';
import type { RefitEdits } from '@shared/library';
import { isAsStrong } from '@shared/sensitive/missingBlurs';
import type { KnownBlur } from '@shared/transfer/package/guidePackage';
import type { Db } from './database';
import { type HiddenOn, hiddenOn, isUnder, keepOn, onStep, type Place, withKnown } from './hidden';

/**
 * A retaken screenshot shows the same as the one before, in other places. What somebody hides on one of them is to be
 * looked for in all that were retaken without knowing it, also in those that the step does not show now.
 */

/** What a retaken picture may show that was hidden on another one since. */
export interface Late extends Place {
  other: string;
  blurs: BlurMark[];
}

export const marksOn = (picture: string, blurs: readonly BlurMark[]): KnownBlur[] =>
  blurs.map((blur) => ({ ...blur, on: picture }));

const knownOn = ({ picture, blurs, uncovered, retaken }: HiddenOn) => [
  ...(retaken?.known ?? []),
  ...marksOn(picture, [...uncovered, ...blurs]),
];

/** The step is to show a new screenshot in place of this one, with edits that were made to fit. */
export function keepRetaken(db: Db, place: Place, earlier: string, { annotations }: RefitEdits): void {
  if (hiddenOn(db, place.stepId, place.picture)) return;
  const before = hiddenOn(db, place.stepId, sourceOf(onStep(db, place.stepId), earlier));
  const known = marksOn(place.picture, annotations.filter(isBlur));
  const retaken = withKnown({ picture: earlier, known }, before ? knownOn(before) : []);
  keepOn(db, { ...place, blurs: [], uncovered: [], turned: null, retaken });
}

/** The picture, and all that it came from, the nearest first. */
function lineOf(all: readonly HiddenOn[], picture: string, isSame = false): string[] {
  const line = new Set([picture]);
  // Grows while the loop runs.
  for (const name of line) {
    const on = all.find((other) => other.picture === name);
    const from = on?.turned ?? (isSame ? null : on?.retaken);
    if (from) line.add(from.picture);
  }
  return [...line];
}

/** The one that this picture was turned from, maybe in several turns, or itself. */
const sourceOf = (all: readonly HiddenOn[], picture: string) => lineOf(all, picture, true).at(-1)!;

/** The picture, and then its turned forms. */
export function formsOf(db: Db, stepId: string, picture: string): HiddenOn[] {
  const all = onStep(db, stepId);
  const distance = (on: HiddenOn) => lineOf(all, on.picture, true).indexOf(picture);
  return all.filter((on) => distance(on) >= 0).toSorted((a, b) => distance(a) - distance(b));
}

export function lateOn(db: Db, stepId: string): Late[] {
  const all = onStep(db, stepId);
  const lines = new Map(all.map(({ picture }) => [picture, lineOf(all, picture)]));
  // Turned pictures hide what their sources do.
  const sources = all.filter(({ turned }) => !turned);
  return sources.flatMap((on) => {
    const { guideId, picture } = on;
    const known = knownOn(on);
    const line = new Set(lines.get(picture));
    const isLate = (other: HiddenOn) => {
      const earlier = lines.get(other.picture)!;
      // What is hidden on a newer screenshot says nothing of an older one.
      return earlier.some((name) => line.has(name)) && !earlier.includes(picture);
    };
    return (on.retaken ? sources.filter(isLate) : []).flatMap(({ picture: other, blurs, retaken }) => {
      const all = [...known, ...(retaken?.known ?? [])];
      // It may have got a stronger effect since, or another place.
      const isKnown = (blur: BlurMark) => {
        const same = all.filter((one) => one.id === blur.id && isAsStrong(one, blur));
        const there = same.filter(({ on }) => on === other);
        return there.length > 0 ? isUnder(blur, there) : same.length > 0;
      };
      const late = blurs.filter(isDrawnBlur).filter((blur) => !isKnown(blur));
      return late.length > 0 ? { stepId, guideId, picture, other, blurs: late } : [];
    });
  });
}

/** These blurs need not be looked for in the picture again. */
export function noteKnown(db: Db, { stepId, picture }: Place, blurs: readonly KnownBlur[]): void {
  const retaken = hiddenOn(db, stepId, picture)?.retaken;
  if (!retaken) return;
  db.prepare('UPDATE hidden SET retaken = ? WHERE step_id = ? AND picture = ?').run(
    JSON.stringify(withKnown(retaken, blurs)),
    stepId,
    picture,
  );
}

/**
 * Notes from now on on which steps something is hidden. Returns what hands over what their retaken pictures lack, at first
 * for all steps: quitting may have cut off the search.
 */
export function watchRetaken(db: Db): () => Late[] {
  const note = 'INSERT INTO hidden_since';
  db.exec(`
    CREATE TEMP TABLE IF NOT EXISTS hidden_since (step_id TEXT);
    CREATE TEMP TRIGGER IF NOT EXISTS blurs_kept AFTER INSERT ON hidden BEGIN ${note} VALUES (NEW.step_id); END;
    CREATE TEMP TRIGGER IF NOT EXISTS blurs_changed AFTER UPDATE OF blurs ON hidden
      BEGIN ${note} VALUES (NEW.step_id); END;
    ${note} SELECT step_id FROM hidden WHERE retaken IS NOT NULL;
  `);
  return () => {
    const noted = db.prepare('DELETE FROM hidden_since RETURNING step_id').pluck().all() as string[];
    const isRetaken = db.prepare('SELECT 1 FROM hidden WHERE step_id = ? AND retaken IS NOT NULL');
    return [...new Set(noted)].filter((id) => isRetaken.get(id)).flatMap((id) => lateOn(db, id));
  };
}
