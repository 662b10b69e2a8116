import type { BlurMark } from '@shared/annotations';
import { unionRects, wholePixels } from '@shared/rects';
import { isAsStrong } from '@shared/sensitive/missingBlurs';
import type { CountedBlur, HiddenBlurs } from '@shared/transfer/package/guidePackage';

/*
 * How the blurs of a picture change, and those that somebody removed (`uncovered`):
 *
 * - Whoever writes marks moves and removes only the blurs that they decide about. People decide about those that they have
 *   seen, undo about those that nobody changed since, and scans, imports and earlier versions about none. Any other blur
 *   stays. If the marks have it elsewhere, it covers both places.
 * - Everybody can add blurs and bring back removed ones.
 * - Each blur counts how often it was moved, removed or brought back. Where two copies of a guide meet, its higher count wins.
 *   At equal counts hiding wins, and two areas become one that covers both. So it makes no difference in which order copies
 *   meet, or how often.
 */

/** Whether the writer of marks may move or remove this blur. */
export type Decides = (blur: BlurMark) => boolean;

export const decidesNothing: Decides = () => false;
export const decidesAll: Decides = () => true;

/** What is known of a picture's blurs once somebody has written these marks on it. */
export function afterWriting(known: HiddenBlurs, marks: readonly BlurMark[], decides: Decides): HiddenBlurs {
  const [given, hidden, removed] = [byId(marks), byId(known.blurs), byId(known.uncovered)];
  const isRemoved = (blur: BlurMark) => decides(blur) && !given.has(blur.id);
  const moved = (blur: CountedBlur) => {
    const mark = given.get(blur.id) ?? blur;
    const next = decides(blur) ? mark : overBoth(blur, mark);
    return isSameBlur(next, blur) ? blur : changed(next, blur);
  };
  const added = marks.filter(({ id }) => !hidden.has(id));
  return {
    blurs: [
      ...known.blurs.filter((blur) => !isRemoved(blur)).map(moved),
      ...added.map((mark) => (removed.has(mark.id) ? changed(mark, removed.get(mark.id)!) : withCount(mark))),
    ],
    uncovered: [
      ...known.uncovered.filter(({ id }) => !given.has(id)),
      ...known.blurs.filter(isRemoved).map((blur) => changed(blur, blur)),
    ],
  };
}

/** What two copies of a guide know of the same picture, put together. */
export function merged(here: HiddenBlurs, there: HiddenBlurs): HiddenBlurs {
  const [blurs, uncovered] = [byId(here.blurs), byId(here.uncovered)];
  const countOf = (id: string) => {
    const own = blurs.get(id) ?? uncovered.get(id);
    return own ? (own.changes ?? 0) : -1;
  };
  for (const blur of there.blurs) {
    const own = blurs.get(blur.id);
    const ahead = (blur.changes ?? 0) - countOf(blur.id);
    if (ahead < 0) continue;
    uncovered.delete(blur.id);
    blurs.set(blur.id, own && ahead === 0 ? withCount(overBoth(own, blur), blur.changes) : blur);
  }
  for (const blur of there.uncovered) {
    if ((blur.changes ?? 0) <= countOf(blur.id)) continue;
    blurs.delete(blur.id);
    uncovered.set(blur.id, blur);
  }
  return { blurs: [...blurs.values()], uncovered: [...uncovered.values()] };
}

/** Whether the first copy knows something that the other one lacks. */
export function knowsMore(here: HiddenBlurs, there: HiddenBlurs): boolean {
  const both = merged(there, here);
  const [hidden, removed] = [byId(there.blurs), byId(there.uncovered)];
  const isNews = (blur: CountedBlur, known?: CountedBlur) => !known || known.changes !== blur.changes;
  return (
    both.blurs.some((blur) => isNews(blur, hidden.get(blur.id)) || !isSameBlur(blur, hidden.get(blur.id)!)) ||
    both.uncovered.some((blur) => isNews(blur, removed.get(blur.id)))
  );
}

/** Earlier versions did not count. What somebody had removed and brought back stands in both lists there. */
export function counted({ blurs, uncovered }: HiddenBlurs): HiddenBlurs {
  const [shown, removed] = [byId(blurs), byId(uncovered)];
  return {
    blurs: [...shown.values()].map((blur) => withCount(blur, blur.changes ?? (removed.has(blur.id) ? 2 : 0))),
    uncovered: [...removed.values()]
      .filter(({ id }) => !shown.has(id))
      .map((blur) => withCount(blur, blur.changes ?? 1)),
  };
}

const byId = <T extends BlurMark>(blurs: readonly T[]) => new Map(blurs.map((blur) => [blur.id, blur]));

const changed = (blur: BlurMark, before: CountedBlur) => withCount(blur, (before.changes ?? 0) + 1);

function withCount({ changes: _, ...blur }: CountedBlur, changes = 0): CountedBlur {
  return changes > 0 ? { ...blur, changes } : blur;
}

const FIELDS = ['x', 'y', 'width', 'height', 'reason'] as const;

export const isSameBlur = (a: BlurMark, b: BlurMark): boolean =>
  FIELDS.every((field) => a[field] === b[field]) && (a.mode ?? 'blur') === (b.mode ?? 'blur');

/** In whole pixels, so that covering an area twice makes it no larger. */
function overBoth(a: BlurMark, b: BlurMark): BlurMark {
  if (isSameBlur(a, b)) return a;
  const { mode = 'blur' } = isAsStrong(a, b) ? a : b;
  const [reason = a.reason] = [a.reason, b.reason].sort();
  return { ...a, ...wholePixels(unionRects([a, b])), mode, reason };
}
