import type { OcrLine } from '../capture';
import type { Rect } from '../geometry';
import { centerOf, rectContains, unionRects } from '../rects';
import { areAlike, withoutSigns } from '../sensitive/alikeWords';
import { HIDDEN } from '../sensitive/readableText';
import { movedWords, shiftAround } from './movedWords';
import { type Placed, type PlacedText, rowsOf } from './rowsOf';

/** A control in its screenshot, and what could be read there. */
interface Recorded extends Placed {
  lines: readonly OcrLine[];
}

/** In pixels: programs and text recognition place a text a little differently. */
const SAME_PLACE = 3;

/**
 * Which of the equal controls in a window was recorded, as of the "Delete" buttons in a list: the one whose row shares most
 * words with the recorded row, and at least half of them. Where that could not be read, or rows say the same, it is the one
 * in the recorded place, which moves with the words around it. Null when it may be none of them, as that of another row
 * would be worse than none. `shown` is in reading order, with the controls among the texts.
 */
export function recordedAmong<C extends Placed>(
  controls: readonly C[],
  shown: readonly PlacedText[],
  recorded: Recorded,
): C | null {
  if (controls.length < 2) return controls[0] ?? null;
  const lines = recorded.lines.filter(({ further }) => !further);
  const shares = sharedWords(controls, shown, { ...recorded, lines });
  const most = Math.max(0.5, ...shares.map((share) => share ?? 0));
  const isUnread = shares.every((share) => share === null);
  const alike = isUnread ? controls : controls.filter((_, at) => shares[at] === most);
  if (alike.length < 2) return alike[0] ?? null;

  const firstWords = shown.map(({ text, bounds }) => ({
    text,
    words: [{ ...bounds, text: text.split(' ')[0]! }],
  }));
  const shift = shiftAround(recorded.bounds, movedWords(lines, firstWords)) ?? { x: 0, y: 0 };
  const { x, y } = centerOf(recorded.bounds);
  const place = { x: x + shift.x, y: y + shift.y };
  return alike.find(({ bounds }) => rectContains(bounds, place, SAME_PLACE)) ?? null;
}

/** For each control, the share of the recorded row's words that its own row has. Null where none could be read. */
function sharedWords(
  controls: readonly Placed[],
  shown: readonly PlacedText[],
  { bounds, lines }: Recorded,
): (number | null)[] {
  const rows = rowsOf(controls, shown);
  const texts = rows.map((row) => row.flatMap(({ text }) => wordsOf(text)));
  const isIn = (words: readonly string[], word: string) => words.some((other) => areAlike(other, word));
  // What all rows say tells none from the others.
  const common = texts[0]!.filter((word) => texts.every((words) => isIn(words, word)));
  const recorded = centerOf(bounds);
  return controls.map((control, at) => {
    const row = unionRects(rows[at]!.map((text) => text.bounds));
    const own = centerOf(control.bounds);
    const isInRow = (word: Rect) => {
      const { x, y } = centerOf(word);
      // What the control itself says is no part of the row's texts.
      if (row === null || rectContains(bounds, { x, y })) return false;
      return rectContains(row, { x: x - recorded.x + own.x, y: y - recorded.y + own.y });
    };
    const read = lines
      .flatMap(({ words }) => words.filter(isInRow))
      .flatMap(({ text }) => (text.includes(HIDDEN) ? [] : wordsOf(text)))
      .filter((word) => !isIn(common, word));
    return read.length > 0 ? read.filter((word) => isIn(texts[at]!, word)).length / read.length : null;
  });
}

/** A letter alone may be the edge of a cell. */
const wordsOf = (text: string) =>
  text
    .split(/\s+/)
    .map(withoutSigns)
    .filter((word) => word.length > 1);
