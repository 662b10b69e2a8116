import { covers, growRect, intersect, sameRect } from '@shared/rects';
import type { PhysicalRect } from '../../types';
import { matching } from '../matching';
import { keptParts, type Patch } from './patch';
import type { Pictured } from './pictured';

const MOST_KEPT = 400;
/** In pixels. */
const SAME_PLACE = 2;

export interface LocatedText {
  text: string;
  /** What stood in its place, in the picture that it was located for. */
  look: Patch;
}

interface Located extends LocatedText {
  window: number;
  /** It has been located elsewhere since. */
  isPast: boolean;
}

/**
 * Where texts stood when they were located last. An action may move them before they are located for its own picture, and
 * a busy program does not answer in time. Only in memory.
 */
export class LocatedTexts {
  private located: readonly Located[] = [];

  /** Those of a window. */
  textsOf(window: number): string[] {
    return this.located.flatMap((one) => (one.window === window && !one.isPast ? one.text : []));
  }

  /** Takes the place of what was known of these texts, where they have been found in a picture. */
  async note(
    window: number,
    texts: readonly string[],
    found: readonly PhysicalRect[][],
    pictured: Pictured,
  ): Promise<void> {
    const places = texts.flatMap((text, index) => (found[index] ?? []).map((place) => ({ text, place })));
    const looks = places.map(async ({ text, place }) => {
      return { window, text, look: await pictured(place), isPast: false };
    });
    const seen = (await Promise.all(looks)).filter((one): one is Located => one.look !== null);
    const isOver = (one: Located) => one.window === window && seen.some(({ text }) => text === one.text);
    // A menu may cover the rest of a text just now.
    const hasPart = ({ text, look: { area } }: Located) =>
      seen.some(
        (one) => one.text === text && one.look.area.width < area.width && covers(area, one.look.area),
      );
    const isSame = (one: Located) =>
      seen.some(({ text, look }) => text === one.text && sameRect(look.area, one.look.area));
    const before = this.located.filter((one) => one.window !== window || !isSame(one));
    const known = before.map((one) => ({ ...one, isPast: one.isPast || (isOver(one) && !hasPart(one)) }));
    this.located = [...known, ...seen].slice(-MOST_KEPT);
  }

  /**
   * The places beside those found now where a picture still shows a text, or a part of it. `isTold` says whether the program
   * still has the text.
   */
  async placesIn(
    window: number,
    text: string,
    found: readonly PhysicalRect[],
    pictured: Pictured,
    isTold = false,
  ) {
    const isNew = (area: PhysicalRect) => !found.some((place) => covers(place, area));
    const others = this.located.filter(
      (one) => one.window === window && one.text === text && !one.isPast && isNew(one.look.area),
    );
    return (await partsIn(pictured, others, isTold)).filter(isNew);
  }

  /**
   * What a picture shows of a text in the places found now. Where something covered one meanwhile, only the look tells
   * that the text had there before.
   */
  async seenIn(
    window: number,
    text: string,
    found: readonly PhysicalRect[],
    pictured: Pictured,
    covered: readonly PhysicalRect[],
  ): Promise<PhysicalRect[]> {
    const parts = found.map(async (place) => {
      if (!covered.some((cover) => intersect(cover, place))) return [place];
      const looks = this.located.filter(
        (one) =>
          one.window === window && one.text === text && covers(growRect(one.look.area, SAME_PLACE), place),
      );
      // The picture may end within the text.
      const known = await matching(looks, async ({ look }) => (await pictured(look.area)) !== null);
      return known.length > 0 ? partsIn(pictured, known, true) : [place];
    });
    return (await Promise.all(parts)).flat();
  }

  /** Wherever they were located. */
  get all(): readonly LocatedText[] {
    return this.located;
  }

  clear(): void {
    this.located = [];
  }
}

async function partsIn(
  pictured: Pictured,
  located: readonly Located[],
  isTold: boolean,
): Promise<PhysicalRect[]> {
  const parts = located.map(async ({ look }) => {
    const shown = await pictured(look.area);
    return shown ? keptParts(look, shown, isTold) : [];
  });
  return (await Promise.all(parts)).flat();
}
