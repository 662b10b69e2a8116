import sharp from 'sharp';
import type { PhysicalRect } from '../../types';
import type { LocatedText } from '../screen/locatedTexts';
import { keptParts, partOf } from '../screen/patch';
import type { RecognizedLine } from '../types';

/** Texts that programs have located, and what a picture shows of the screen. */
export interface LocatedIn {
  area: PhysicalRect;
  texts: readonly LocatedText[];
}

/** A line for each place where the picture shows one of the texts, or a part of it. */
export async function locatedLines(path: string, { area, texts }: LocatedIn): Promise<RecognizedLine[]> {
  if (texts.length === 0) return [];
  const { data, info } = await sharp(path).ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  const pixels = { width: info.width, height: info.height, data };
  return texts.flatMap(({ text, look }) => {
    const now = partOf({ area, pixels }, look.area);
    const kept = now ? keptParts(look, now) : [];
    return kept.map(({ x, y, ...size }) => {
      return { text, words: [{ text, x: x - area.x, y: y - area.y, ...size }] };
    });
  });
}
