import { covers } from '@shared/rects';
import type { PhysicalRect } from '../../types';
import { keptPart, type Patch } from './patch';
import type { Pictured } from './pictured';

const MOST_KEPT = 200;

interface Located {
  window: number;
  text: string;
  /** What stood in its place, in the picture that it was located for. */
  look: Patch;
}

/**
 * Where texts stood when they were located last. An action may move them before they are located for its own picture, and
 * a busy program does not answer in time. Only in memory.
 */
export class LocatedTexts {
  private located: readonly Located[] = [];

  /** Those of a window. */
  textsOf(window: number): string[] {
    return this.located.flatMap((one) => (one.window === window ? one.text : []));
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
      return { window, text, look: await pictured(place) };
    });
    const seen = (await Promise.all(looks)).filter((one): one is Located => one.look !== null);
    const isOver = (one: Located) => one.window === window && seen.some(({ text }) => text === one.text);
    // A menu may cover the rest of a text just now.
    const hasPart = ({ text, look: { area } }: Located) =>
      seen.some(
        (one) => one.text === text && one.look.area.width < area.width && covers(area, one.look.area),
      );
    this.located = [...this.located.filter((one) => !isOver(one) || hasPart(one)), ...seen].slice(-MOST_KEPT);
  }

  /** The places beside those found now where a picture still shows a text, or a part of it. */
  async placesIn(window: number, text: string, found: readonly PhysicalRect[], pictured: Pictured) {
    const isNew = (area: PhysicalRect) => !found.some((place) => covers(place, area));
    const others = this.located.filter(
      (one) => one.window === window && one.text === text && isNew(one.look.area),
    );
    const still = others.map(async ({ look }) => {
      const shown = await pictured(look.area);
      return shown && keptPart(look, shown);
    });
    return (await Promise.all(still)).filter((part): part is PhysicalRect => part !== null && isNew(part));
  }

  clear(): void {
    this.located = [];
  }
}
