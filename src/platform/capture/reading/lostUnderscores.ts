// Tesseract takes many an underscore for a blank, above all in large print and in links. The ink between two words tells.
import { unionRects } from '@shared/rects';
import type { PhysicalRect } from '../../types';
import type { RecognizedLine, RecognizedWord } from '../types';
import type { ReadablePicture } from './readablePicture';

type Ink = Pick<ReadablePicture, 'ink' | 'width' | 'height'>;

/** A run of ink in one row of pixels. */
interface Stroke {
  x: number;
  y: number;
  length: number;
}

const DARK = 128;
/** In small print an underscore is thinner than a pixel, and half as dark as the letters. */
const PALE = 160;
/** In letter widths. What is longer underlines a text or borders a field. */
const LENGTH = { least: 0.6, most: 1.7 };
/** Between an underscore and the letters beside it, in letter widths. */
const WIDEST_GAP = 0.35;
/** In letter widths. Most blanks are narrower than an underscore. */
const WIDEST_BLANK = 0.95;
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
function underscoreBetween(before: RecognizedWord, after: RecognizedWord, picture: Ink): number | undefined {
  if (!/[\p{L}\p{N}]$/u.test(before.text) || !/^[\p{L}\p{N}_]/u.test(after.text)) return undefined;
  const letter = (before.width + after.width) / (before.text + after.text).length;
  const [least, most, gap] = [LENGTH.least * letter, LENGTH.most * letter, WIDEST_GAP * letter];
  const end = before.x + before.width;
  if (Math.abs(after.x - end) > most + gap) return undefined;
  const top = Math.max(0, Math.min(before.y, after.y));
  const bottom = Math.min(before.y + before.height, after.y + after.height);
  const isDark = (x: number, y: number) => picture.ink[y * picture.width + x]! < DARK;
  const area = {
    // The box of either word may take the underscore in.
    x: Math.floor(end - most),
    width: Math.ceil(after.x - end + 2 * most),
    y: Math.round(bottom - REACH.up * (bottom - top)),
    height: Math.ceil((REACH.up + REACH.down) * (bottom - top)),
  };
  const isUnderscore = ({ x, length }: Stroke) => {
    if (length < least || length > most || x - end > gap || after.x - x - length > gap) return false;
    // Over the foot of a letter stands the rest of it, over that of an "L" only at one end. Over an underscore may
    // lie the line of a link.
    const [first, last] = [Math.floor(x + 0.1 * length), Math.floor(x + 0.9 * length)];
    for (let above = top; above < area.y; above++)
      for (let column = first; column <= last; column++) if (isDark(column, above)) return false;
    return true;
  };
  // It hides an underscore, and begins where the address does.
  const isLineOfLink = ({ x, y, length }: Stroke) =>
    after.text.includes('@') &&
    after.x - end > WIDEST_BLANK * letter &&
    x <= end &&
    x + length >= after.x &&
    !isDark(Math.max(0, Math.floor(before.x - gap)), y);
  for (const shade of [DARK, PALE]) {
    for (const stroke of strokesIn(area, picture, shade)) {
      if (isLineOfLink(stroke)) return end;
      if (isUnderscore(stroke)) return stroke.x;
    }
  }
  return undefined;
}

/** The ink in each row of an area, up to a shade. It may go on to the right of it. */
function* strokesIn(area: PhysicalRect, { ink, width, height }: Ink, shade: number): Generator<Stroke> {
  const right = Math.min(width, area.x + area.width);
  for (let y = Math.max(0, area.y); y < Math.min(height, area.y + area.height); y++) {
    for (let x = Math.max(0, area.x); x < right; x++) {
      const start = x;
      while (x < width && ink[y * width + x]! < shade) x++;
      if (x > start) yield { x: start, y, length: x - start };
    }
  }
}
