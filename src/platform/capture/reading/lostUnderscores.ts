// Tesseract takes many an underscore for a blank, above all in large print. The ink between two words tells.
import { unionRects } from '@shared/rects';
import type { RecognizedLine, RecognizedWord } from '../types';
import type { ReadablePicture } from './readablePicture';

type Ink = Pick<ReadablePicture, 'ink' | 'width' | 'height'>;

const DARK = 128;
/** In letter widths. What is longer underlines a text or borders a field. */
const LENGTH = { least: 0.6, most: 1.7 };
/** Between an underscore and the letters beside it, in letter widths. */
const WIDEST_GAP = 0.5;
/** Where it may lie around the bottom of a word, which may be that of a descender, in word heights. */
const REACH = { up: 0.2, down: 0.35 };

/** Joins the words between which an underscore stands. */
export function withUnderscores({ words }: RecognizedLine, picture: Ink): RecognizedLine {
  const joined: RecognizedWord[] = [];
  for (const word of words) {
    const before = joined.at(-1);
    const start = before && underscoreBetween(before, word, picture);
    if (before && start) joined.splice(-1, 1, joinedAt(start, before, word));
    else joined.push(word);
  }
  return { text: joined.map(({ text }) => text).join(' '), words: joined };
}

function joinedAt(start: number, before: RecognizedWord, after: RecognizedWord): RecognizedWord {
  const isRead = after.text.startsWith('_');
  const letters = before.letters &&
    after.letters && [...before.letters, ...(isRead ? [] : [start]), ...after.letters];
  const text = before.text + (isRead ? '' : '_') + after.text;
  return { ...unionRects([before, after]), text, ...(letters && { letters }) };
}

/** Where the underscore begins. */
function underscoreBetween(
  before: RecognizedWord,
  after: RecognizedWord,
  { ink, width, height }: Ink,
): number | undefined {
  if (!/[\p{L}\p{N}]$/u.test(before.text) || !/^[\p{L}\p{N}_]/u.test(after.text)) return undefined;
  const letter = (before.width + after.width) / (before.text + after.text).length;
  const [most, gap] = [LENGTH.most * letter, WIDEST_GAP * letter];
  const end = before.x + before.width;
  if (Math.abs(after.x - end) > most + gap) return undefined;
  const top = Math.max(0, Math.min(before.y, after.y));
  const bottom = Math.min(before.y + before.height, after.y + after.height);
  const isDark = (x: number, y: number) => ink[y * width + x]! < DARK;
  // Over the foot of a letter stands the rest of it.
  const isFoot = (x: number, y: number) => {
    for (let above = top; above < y - 1; above++) if (isDark(x, above)) return true;
    return false;
  };
  const lowest = Math.min(height, bottom + REACH.down * (bottom - top));
  for (let y = Math.round(bottom - REACH.up * (bottom - top)); y < lowest; y++) {
    // The box of either word may take the underscore in.
    for (let x = Math.max(0, Math.floor(end - most)); x < Math.min(width, after.x + most); x++) {
      const start = x;
      while (x < width && isDark(x, y)) x++;
      const length = x - start;
      const isAsLong = length >= LENGTH.least * letter && length <= most;
      if (!isAsLong || start - end > gap || after.x - x > gap) continue;
      if (![0.3, 0.5, 0.7].some((part) => isFoot(Math.round(start + part * length), y))) return start;
    }
  }
  return undefined;
}
