// GTK 4 tells the true text of a field that shows dots, and not that it hides it: only the screen does.
import type { Pixels } from './pixels';

const CONTRAST = 60;
const SMALLEST = 3;
/** The share of its box that a disc fills, less what rounding takes. */
const SOLID = 0.6;
const ENOUGH = 4;
/** How many more equal shapes than equal letters prove a mask: "l" and "I" look alike. */
const MORE_ALIKE = 3;

/** Signs with dots of their own, which large letters draw as clearly as a mask does. */
const DOTTED = /[.:;!?…•·ij]|\u0308/g;

/** Whether a field with this text shows dots, or one and the same sign, in its place. */
export function showsDots(pixels: Pixels, text: string): boolean {
  const letters = Array.from(text).length;
  const periods = text.normalize('NFD').match(DOTTED)?.length ?? 0;
  const blots = blotsIn(pixels);
  const shapes = mostAlike(shapesIn(pixels, blots));
  const equalLetters = mostAlike(Array.from(text));
  const allAlike = shapes >= Math.max(letters, ENOUGH) && shapes > equalLetters;
  if (allAlike || shapes >= equalLetters + MORE_ALIKE) return true;
  const dots = blots.filter(({ isDot }) => isDot).length;
  return letters > 0 && dots >= Math.min(letters, ENOUGH + 2 * periods) && letters > periods;
}

/** Whether a field shows anything but dots, its caret and its frame. */
export function showsLetters(pixels: Pixels): boolean {
  return blotsIn(pixels).some(
    ({ isDot, across, down }) =>
      !isDot && Math.min(across, down) >= SMALLEST && across < pixels.width / 2 && down < pixels.height,
  );
}

interface Blot {
  /** Its pixels, counted row by row. */
  places: number[];
  across: number;
  down: number;
  isDot: boolean;
}

/** What stands between blank columns, each as a text that is equal for equal shapes. */
function shapesIn({ width, height }: Pixels, blots: readonly Blot[]): string[] {
  const columns = Array.from({ length: width }, () => Array<number>(height).fill(0));
  for (const { places, across, down } of blots) {
    if (across >= width / 2 || down >= height) continue;
    for (const at of places) columns[at % width]![Math.floor(at / width)] = 1;
  }
  const drawn = columns.map((rows) => (rows.includes(1) ? rows.join('') : ' ')).join('');
  return drawn.split(' ').filter((shape) => shape.length >= SMALLEST * height);
}

function mostAlike(items: readonly string[]): number {
  const counts = new Map<string, number>();
  for (const item of items) counts.set(item, (counts.get(item) ?? 0) + 1);
  return Math.max(0, ...counts.values());
}

function blotsIn({ width, height, data }: Pixels): Blot[] {
  const greys = Array.from({ length: width * height }, (_, at) => data[at * 4 + 1]!);
  const paper = greys.toSorted((one, other) => one - other)[greys.length >> 1]!;
  const ink = new Set(greys.flatMap((grey, at) => (Math.abs(grey - paper) > CONTRAST ? [at] : [])));
  const blots: Blot[] = [];
  for (const first of ink) {
    ink.delete(first);
    const blot = [first];
    for (const at of blot)
      blot.push(...[at - 1, at + 1, at - width, at + width].filter((next) => ink.delete(next)));
    const across = new Set(blot.map((at) => at % width)).size;
    const down = new Set(blot.map((at) => Math.floor(at / width))).size;
    const isRound = Math.min(across, down) >= SMALLEST && Math.abs(across - down) <= 1;
    const isDot = isRound && blot.length >= SOLID * across * down && isUnbroken(blot, width);
    blots.push({ places: blot, across, down, isDot });
  }
  return blots;
}

/** No row of a disc has a gap, unlike those of a bold "e" or "a". */
function isUnbroken(blot: readonly number[], width: number): boolean {
  const own = new Set(blot);
  const rows = blot.filter((at) => !own.has(at - 1)).map((at) => Math.floor(at / width));
  const columns = blot.filter((at) => !own.has(at - width)).map((at) => at % width);
  return new Set(rows).size === rows.length && new Set(columns).size === columns.length;
}
