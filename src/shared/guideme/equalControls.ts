import type { OcrLine } from '../capture';
import type { ImageRect, Point } from '../geometry';
import { centerOf, rectsIntersect } from '../rects';
import { HIDDEN } from '../sensitive/readableText';
import { findTextAreas } from '../sensitive/textAreas';
import { movedWords, shiftAround } from './movedWords';
import { type Placed, type PlacedText, rowsOf } from './rowsOf';

/** A control in its screenshot, and what could be read there. */
interface Recorded extends Placed {
  lines: readonly OcrLine[];
}

/** The share of a row's texts that has to be the recorded one's. The others may have changed since. */
const SAME_ROW = 0.3;
/** The text that names a row counts as much as so many others: beside another name, the same town is chance. */
const NAME_WEIGHT = 3;
/** The share of its letters by which a name is like the one that was read. */
const LIKE_NAME = 0.75;
/** Of the way to the next control's half: further away, the place could be another one's. */
const SAME_PLACE = 0.5;

/**
 * Which of the equal controls in a window was recorded, as of the "Delete" buttons in a list: the one beside the same
 * texts. Where these are alike, it is the one in the recorded place, as far as that has moved with the words around it.
 * Null when it may be none of them, as that of another row would be worse than none. `shown` is in reading order, with the
 * controls among the texts.
 */
export function recordedAmong<C extends Placed>(
  controls: readonly C[],
  shown: readonly PlacedText[],
  recorded: Recorded,
): C | null {
  const half = halfwayBetween(controls);
  const rows = rowsOf(controls, shown);
  const compare = comparison(recorded, half, rows);
  const compared = controls.map((control, index) => ({ control, ...compare(control, rows[index]!) }));
  const most = Math.max(...compared.map(({ same }) => same));
  const alike = compared.some(({ all }) => all > 0)
    ? compared.filter(({ same, all }) => same > 0 && same > most - 0.01 && same >= SAME_ROW * all)
    : compared;
  if (alike.length < 2) return alike[0]?.control ?? null;

  const firstWords = shown.map(({ text, bounds }) => ({
    text,
    words: [{ ...bounds, text: text.split(' ')[0]! }],
  }));
  const read = recorded.lines.filter(({ further }) => !further);
  const shift = shiftAround(recorded.bounds, movedWords(read, firstWords)) ?? { x: 0, y: 0 };
  const from = centerOf(recorded.bounds);
  const away = ({ bounds }: Placed) => {
    const { x, y } = centerOf(bounds);
    return Math.hypot((x - from.x - shift.x) / half.x, (y - from.y - shift.y) / half.y);
  };
  const [nearest] = alike.map(({ control }) => control).sort((one, other) => away(one) - away(other));
  return away(nearest!) <= SAME_PLACE ? nearest! : null;
}

/** Half the way to the next control in the same line, and to the next line; infinite where there is none. */
function halfwayBetween(controls: readonly Placed[]): Point {
  const half = { x: Infinity, y: Infinity };
  for (const [index, { bounds }] of controls.entries()) {
    const { x, y } = centerOf(bounds);
    for (const other of controls.slice(index + 1)) {
      const at = centerOf(other.bounds);
      const by = { x: Math.abs(at.x - x), y: Math.abs(at.y - y) };
      if (by.y >= bounds.height / 2) half.y = Math.min(half.y, by.y / 2);
      // Pages put one control into another of the same name.
      else if (by.x >= bounds.width / 2) half.x = Math.min(half.x, by.x / 2);
    }
  }
  return half;
}

/**
 * Compares what a control's row says with what stood beside the recorded one. The more often a text stood in the screenshot
 * or stands beside the controls now, the less it counts.
 */
function comparison({ bounds, lines }: Recorded, half: Point, rows: readonly PlacedText[][]) {
  const from = centerOf(bounds);
  const words = lines.flatMap((line) => (line.further ? [] : line.words));
  const found = new Map<string, ImageRect[]>();
  const placesOf = (text: string) => {
    const places = found.get(text) ?? findTextAreas(lines, text, { wholeWord: true });
    found.set(text, places);
    return places;
  };
  const now = new Map<string, number>();
  for (const { text } of rows.flat()) now.set(text, (now.get(text) ?? 0) + 1);
  // Most numbers, dates and amounts change.
  const canBeName = (text = '') => now.get(text) === 1 && placesOf(text).length < 2 && /^\p{L}/u.test(text);
  // Fewer rows have the same name than the same town or status.
  const names = Array.from(
    { length: Math.max(...rows.map((row) => row.length)) },
    (_, column) => rows.filter((row) => canBeName(row[column]?.text)).length,
  );
  const nameColumn = names.indexOf(Math.max(...names));
  return (control: Placed, row: readonly PlacedText[]) => {
    const own = centerOf(control.bounds);
    const by = { x: from.x - own.x, y: from.y - own.y };
    let [same, all] = [0, 0];
    for (const [column, { text, bounds }] of row.entries()) {
      const isInAll = now.get(text) === rows.length;
      if (isInAll || !/[\p{L}\p{N}]/u.test(text)) continue;
      const expected = { ...bounds, x: bounds.x + by.x, y: bounds.y + by.y };
      const { x, y } = centerOf(expected);
      const places = placesOf(text);
      const there = words.filter((word) => rectsIntersect(word, expected));
      const isThere =
        hasSameLetters(text, there) ||
        places.map(centerOf).some((at) => Math.abs(at.x - x) < half.x && Math.abs(at.y - y) < half.y);
      // What is hidden or could not be read says nothing.
      if (!isThere && there.every((word) => word.text.includes(HIDDEN))) continue;
      const isSame = isThere || (places.length === 0 && isMisread(text, there));
      const isNamed = column === nameColumn && canBeName(text) && (isSame || !isLike(text, there));
      const weight = isNamed ? NAME_WEIGHT : 1 / Math.max(now.get(text)!, places.length);
      all += weight;
      if (isSame) same += weight;
      else if (places.length > 0) same -= weight;
    }
    return { same, all };
  };
}

/** Text recognition loses blanks, in some rows and not in others. */
function hasSameLetters(text: string, words: OcrLine['words']): boolean {
  return words.map((word) => word.text).join('') === text.replace(/\s/g, '');
}

function isMisread(text: string, words: OcrLine['words']): boolean {
  const read = words.map((word) => word.text).join(' ');
  // Looking closely takes long.
  return Math.abs(read.length - text.length) <= 2 && findTextAreas([{ text: read, words }], text).length > 0;
}

/** Of faint or foreign letters, several are misread. Whether it was this name, the rest of the row has to tell. */
function isLike(name: string, words: OcrLine['words']): boolean {
  const read = words.map((word) => word.text).join('');
  const letters = Array.from(name.replace(/\s/g, ''));
  const known = letters.filter((letter) => read.includes(letter));
  return known.length >= LIKE_NAME * Math.max(letters.length, read.length);
}
