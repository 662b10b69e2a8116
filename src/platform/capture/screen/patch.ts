import { covers } from '@shared/rects';
import type { PhysicalRect } from '../../types';
import { connectX11 } from '../../x11/connection';
import { holds, intersect } from '../rects';
import { cropPixels, type Pixels } from './pixels';
import { grabDrawable } from './underlay';

const EDGE = 48;
/** Less can't be read, not even behind a shade. */
const FAINT = 3;
/** Letters fill what is left of a line that is cut off. */
const LOWEST_LINE = 12;
/** Fewer changed edge pixels are a caret or a focus ring. */
export const FEWEST_CHANGED = 40;

/** How much more alike a part of a line's height must be than all of it. */
const CLEARLY = 2;
/** In pixels: letters may seem to go on a little in what covers them, and hide as much of its border. */
const NEAR = 3;
const HIDDEN_BORDER = 1;
/** The share of its edges that a text may lose without being another one. */
const MOST_CHANGED = 1 / 4;

/** What a part of the screen shows at some moment. */
export interface Patch {
  area: PhysicalRect;
  pixels: Pixels;
}

/** As it is now, as far as the area lies on the screen. */
export async function patchOf(wanted: PhysicalRect): Promise<Patch | null> {
  const connection = await connectX11();
  const { pixel_width: width, pixel_height: height } = connection.screen;
  const area = intersect(wanted, { x: 0, y: 0, width, height });
  return area && { area, pixels: await grabDrawable(connection, connection.root, area) };
}

/** Null where the patch does not show all of the part. */
export function partOf({ area, pixels }: Patch, part: PhysicalRect): Patch | null {
  if (!covers(area, part)) return null;
  return { area: part, pixels: cropPixels(pixels, { ...part, x: part.x - area.x, y: part.y - area.y }) };
}

/** Whether two patches show different things in an area that both hold. */
export function differs(before: Patch, now: Patch, area: PhysicalRect): boolean {
  const { changed, kept } = compareEdges(before, now, area);
  return changed >= FEWEST_CHANGED && changed > 2 * kept;
}

/**
 * The parts of a patch's area where a later one still shows the same letters: all of it, or what a menu leaves of it. None
 * where none can be read. A white menu on a white page has no border, so that only a text that is still there is known to be
 * covered by one.
 */
export function keptParts(before: Patch, now: Patch, isThere = false): PhysicalRect[] {
  const { x, y, width } = before.area;
  // An editor may draw the letters of its field a pixel higher or lower.
  const likeness = [0, -1, 1].map((shift) => likenessOf(before, now, shift));
  const best = likeness.map((alike) => ({ alike, part: mostAlike(alike, now, before.area, isThere) }));
  const { alike, part } = best.reduce((one, other) =>
    (other.part?.score ?? 0) > (one.part?.score ?? 0) ? other : one,
  );
  const parts: PhysicalRect[] = [];
  for (let next = part; next; next = mostAlike(alike, now, before.area, isThere)) {
    const { area } = next;
    parts.push(area);
    for (let row = area.y - y; row < area.y - y + area.height; row++)
      alike.fill(0, row * width + area.x - x, row * width + area.x - x + area.width);
  }
  return parts;
}

/** For each pixel 1 where both show an edge, and -1 where only one does. */
function likenessOf(before: Patch, now: Patch, shift: number): Int8Array {
  const { x, y, width, height } = before.area;
  const alike = new Int8Array(width * height);
  for (let row = Math.max(0, -shift); row < Math.min(height, height - shift); row++) {
    for (let column = 1; column < width; column++) {
      const was = isEdge(before, x + column, y + row);
      const is = isEdge(now, x + column, y + row + shift);
      if (was || is) alike[row * width + column] = was === is ? 1 : -1;
    }
  }
  return alike;
}

interface AlikePart {
  area: PhysicalRect;
  score: number;
}

/** The part that is most alike: in all rows, or in those above or below what covers the others. */
function mostAlike(
  alike: Int8Array,
  now: Patch,
  { x, y, width, height }: PhysicalRect,
  isThere: boolean,
): AlikePart | null {
  let best: AlikePart | null = null;
  for (const isUpper of [true, false]) {
    const columns = new Int32Array(width);
    const inked = new Int32Array(width);
    for (let rows = 1; rows <= height; rows++) {
      const row = isUpper ? rows - 1 : height - rows;
      for (let column = 1; column < width; column++) {
        columns[column]! += alike[row * width + column]!;
        if (isFaintEdge(now, x + column, y + row)) inked[column]!++;
      }
      if (rows < height && !isThere && !isLine(now, y + (isUpper ? rows : row))) continue;
      const found = bestRun(columns, (column) => isThere || inked[column]! >= rows - HIDDEN_BORDER);
      // A spell checker's wave may come or go beneath the letters.
      if (!found || found.score * (rows === height ? CLEARLY : 1) < (best?.score ?? 0)) continue;
      best = {
        area: { x: x + found.start, y: isUpper ? y : y + row, width: found.end - found.start, height: rows },
        score: found.score,
      };
    }
  }
  return best;
}

/**
 * The neighbouring columns with the highest sum. Where others changed and no border lies between, nothing covers a text:
 * another one stands there.
 */
function bestRun(columns: Int32Array, isBorder: (column: number) => boolean) {
  let best: { start: number; end: number; score: number } | null = null;
  let start = 0;
  let score = 0;
  for (const [x, value] of columns.entries()) {
    score += value;
    if (score < 0) {
      start = x + 1;
      score = 0;
    } else if (score >= (best?.score ?? FEWEST_CHANGED)) {
      best = { start, end: x + 1, score };
    }
  }
  if (!best) return null;
  const most = best.score * MOST_CHANGED;
  const isWhole = (end: number, step: number) => {
    let changed = 0;
    for (let x = end - step * NEAR; x >= 0 && x < columns.length && !isBorder(x); x += step)
      changed += Math.max(0, -columns[x]!);
    return changed < most;
  };
  return isWhole(best.start, -1) && isWhole(best.end - 1, 1) ? best : null;
}

/** Whether something wider than letters begins or ends in a row. */
function isLine(patch: Patch, y: number): boolean {
  const { x, width, height } = patch.area;
  let length = 0;
  for (let column = x; column < x + width; column++) {
    length = isFaintStep(patch, column, y, patch.area.width) ? length + 1 : 0;
    if (length >= 2 * height) return true;
  }
  return false;
}

export function compareEdges(before: Patch, now: Patch, area: PhysicalRect) {
  let changed = 0;
  let kept = 0;
  for (let y = area.y; y < area.y + area.height; y++) {
    for (let x = area.x + 1; x < area.x + area.width; x++) {
      const was = isEdge(before, x, y);
      const is = isEdge(now, x, y);
      if (was !== is) changed++;
      else if (was) kept++;
    }
  }
  return { changed, kept };
}

/** Tells whether parts of an area of the screen show more than a plain colour. The first question grabs the area. */
export function inkIn(area: PhysicalRect): (part: PhysicalRect) => Promise<boolean> {
  let grabbed: Promise<Patch | null> | undefined;
  return async (part) => {
    grabbed ??= patchOf(area);
    const patch = await grabbed;
    const seen = patch && intersect(part, patch.area);
    return seen !== null && inkRuns(patch!, seen, 0).length > 0;
  };
}

/**
 * The parts of a line of text that show something, apart from these areas and from borders, which run through the whole
 * line. Gaps up to this width belong to them.
 */
export function inkRuns(
  patch: Patch,
  { x, y, width, height }: PhysicalRect,
  gap: number,
  without: readonly PhysicalRect[] = [],
): PhysicalRect[] {
  const runs: PhysicalRect[] = [];
  for (let column = x + 1; column < x + width; column++) {
    const inked = inkedRows(patch, column, y, height, without);
    if (inked === 0 || isBorder(inked, height)) continue;
    const last = runs.at(-1);
    if (last && column - last.x - last.width <= gap) last.width = column + 1 - last.x;
    else runs.push({ x: column - 1, y, width: 2, height });
  }
  return runs;
}

/** The parts of a line of text between the borders that run through it, such as that of a menu over its end. */
export function betweenBorders(patch: Patch, { x, y, width, height }: PhysicalRect): PhysicalRect[] {
  const parts = [{ x, y, width, height }];
  for (let column = x + 1; column < x + width; column++) {
    if (!isBorder(inkedRows(patch, column, y, height), height)) continue;
    parts.at(-1)!.width = column - parts.at(-1)!.x;
    parts.push({ x: column, y, width: x + width - column, height });
  }
  return parts;
}

const isBorder = (inked: number, height: number) => inked === height && height >= LOWEST_LINE;

function inkedRows(
  patch: Patch,
  x: number,
  top: number,
  height: number,
  without: readonly PhysicalRect[] = [],
): number {
  let inked = 0;
  for (let y = top; y < top + height; y++) {
    if (isFaintEdge(patch, x, y) && !without.some((area) => holds(area, { x, y }))) inked++;
  }
  return inked;
}

const isFaintEdge = (patch: Patch, x: number, y: number) => isFaintStep(patch, x, y, 1);

/** Whether a pixel differs from the one that many pixels before it. */
function isFaintStep({ area, pixels: { data } }: Patch, x: number, y: number, back: number): boolean {
  const blue = ((y - area.y) * area.width + x - area.x) * 4;
  const isStep = (at: number) => Math.abs(data[at]! - data[at - 4 * back]!) > FAINT;
  return isStep(blue) || isStep(blue + 1) || isStep(blue + 2);
}

/** Letters keep their edges when a hover or a press changes their colours. */
const isEdge = ({ area, pixels }: Patch, x: number, y: number) =>
  Math.abs(stepAt(pixels, x - area.x, y - area.y)) > EDGE;

/** How much brighter a pixel is than the one that many pixels before it. */
export function stepAt({ width, data }: Pixels, x: number, y: number, back = 1): number {
  const green = (y * width + x) * 4 + 1;
  return data[green]! - data[green - 4 * back]!;
}
