// Where a control shows a part of its text.
import { setTimeout } from 'node:timers/promises';
import type { PhysicalRect } from '../../types';
import { centerOf, intersect } from '../rects';
import { inkedColumns } from '../screen/ink';
import { type Pictured, patchAt } from '../screen/pictured';
import type { Ref } from './bus';
import { extentsOf, letterExtents, textExtents, textOffsetAt } from './extents';
import { type Placement, toScreen } from './placement';
import { controlTypeOf, ROLE } from './roles';
import { isSheetCell, roomFor } from './sheet';
import { placeInLine } from './textPlace';
import { childCountOf, isBrowser, parentOf, roleOf, toolkitOf } from './tree';

export interface ShownText {
  control: Ref;
  text: string;
  /** Where in the control's text this part begins; null for its name. */
  start: number | null;
}

const LOOKS = 2;
const LOOK_AGAIN_MS = 50;

/** A control higher than this shows more than the one text, so it is never blurred as a whole: OCR finds the place. */
const HIGHEST_BLURRED = 80;

/** Two lines are never lower than this, nor than so many letters. */
const LOWEST_LINES = 20;
const LETTERS_HIGH = 1.5;
/** In line heights. Two lines of a text are at most half as wide for twice the height. */
const NARROWEST_LETTER = 0.27;

const isOneLine = ({ width, height }: PhysicalRect, text: string) =>
  !text.trim().includes('\n') && width >= text.length * height * NARROWEST_LETTER;

/** Where the control shows this part of its text; empty where only OCR can tell. */
export async function boundsWithin(
  { control, text, start }: ShownText,
  from: number,
  to: number,
  placement: Placement,
  pictured: Pictured,
): Promise<PhysicalRect[]> {
  const role = await roleOf(control);
  // Evince places a page wrongly, but not its letters. No page scrolls by itself.
  const whole = await extentsOf(role === ROLE.page ? await parentOf(control) : control);
  const onScreen = (told: PhysicalRect) => toScreen(placement, told);
  for (let look = 0; start !== null && look < LOOKS; look++) {
    // Browsers lay out the places of single letters only when somebody has asked for them.
    if (look > 0) await setTimeout(LOOK_AGAIN_MS);
    const told = await textExtents(control, start + from, start + to).catch(() => null);
    const part = told && intersect(told, isSheetCell(control) ? await roomFor(told, control) : whole);
    if (!part) continue;
    if (!(await isTrue(control, part, start + from, start + to))) break;
    const lines = (await mayWrap(control, part, start + from))
      ? await linesOf(control, start + from, start + to)
      : [];
    // The text of a spreadsheet's cell may run on beyond it.
    if (lines.length === 0) return [onScreen(await withFrame(control, part, whole))];
    return lines.flatMap((line) => intersect(line, whole) ?? []).map(onScreen);
  }
  const isPart = text.trim().length > to - from;
  // A text that wraps shares its lines with others.
  if (role === ROLE.static && !isOneLine(whole, text)) return [];
  if (role === ROLE.static && isPart) {
    const line = onScreen(whole);
    const patch = await patchAt(line, pictured);
    const ink = patch ? inkedColumns(patch.pixels) : [];
    return [placeInLine(line, text, { start: from, end: to }, ink)];
  }
  // A tab, a button or a paragraph shows other words too, or only some of them: OCR finds the place.
  if (isPart) return [];
  // Chromium tells a paragraph's text again in its children, which fit it more closely.
  const isRepeated = start !== null && controlTypeOf(role) !== 'Edit' && (await isBrowser(control));
  if (isRepeated && (await childCountOf(control)) > 0) return [];
  return whole.height <= HIGHEST_BLURRED ? [onScreen(whole)] : [];
}

/** Qt's plain text editors place every paragraph on the first line. */
async function isTrue(control: Ref, place: PhysicalRect, start: number, end: number): Promise<boolean> {
  if ((await toolkitOf(control)) !== 'Qt') return true;
  const offset = await textOffsetAt(control, centerOf(place)).catch(() => -1);
  return offset >= start && offset <= end;
}

/** Qt places the text of a one-line field at the field's corner, as if there were no frame around it. */
async function withFrame(control: Ref, text: PhysicalRect, field: PhysicalRect): Promise<PhysicalRect> {
  const isAtTop = text.y === field.y && field.height < 2 * text.height;
  const isQtField =
    isAtTop && controlTypeOf(await roleOf(control)) === 'Edit' && (await toolkitOf(control)) === 'Qt';
  if (!isQtField) return text;
  const frame = Math.ceil((field.height - text.height) / 2);
  return intersect({ ...text, width: text.width + frame, height: field.height }, field) ?? text;
}

async function mayWrap(control: Ref, { height }: PhysicalRect, start: number): Promise<boolean> {
  if (height <= LOWEST_LINES) return false;
  const letter = await letterExtents(control, start).catch(() => null);
  return letter !== null && height > LETTERS_HIGH * letter.height;
}

const LONGEST_SPLIT = 200;

/**
 * The rectangle of a range that wraps holds all the other words of its lines too, and in Firefox that of one before a
 * paragraph holds the paragraph. Empty where letters tell no place.
 */
async function linesOf(control: Ref, start: number, end: number): Promise<PhysicalRect[]> {
  if (end - start > LONGEST_SPLIT) return [];
  const lines: PhysicalRect[] = [];
  for (let at = start; at < end; at++) {
    const letter = await letterExtents(control, at).catch(() => null);
    if (!letter) return [];
    if (letter.width <= 0) continue;
    const line = lines.at(-1);
    if (line?.y === letter.y && letter.x >= line.x) line.width = letter.x + letter.width - line.x;
    else lines.push(letter);
  }
  return lines;
}
