// Where a control shows a part of its text.
import { setTimeout } from 'node:timers/promises';
import type { PhysicalRect } from '../../types';
import { intersect } from '../rects';
import type { Ref } from './bus';
import { extentsOf, letterExtents, textExtents } from './extents';
import { type Placement, toScreen } from './placement';
import { controlTypeOf, ROLE } from './roles';
import { isSheetCell, roomFor } from './sheet';
import { toolkitOf } from './toolkit';
import type { Run } from './toolkits/base';
import { childCountOf, parentOf, roleOf } from './tree';

export interface ShownText {
  control: Ref;
  text: string;
  /** Where in the control's text this part begins; null for its name. */
  start: number | null;
}

export interface TextPlace extends PhysicalRect {
  /** Whether it is that of the whole control, and the text may be smaller. */
  isControl?: boolean;
}

/** Browsers lay out the places of single letters only when somebody has asked for them. */
const LOOKS = 2;
const LOOK_AGAIN_MS = 50;

/** A control higher than this shows more than the one text, so it is never blurred as a whole: OCR finds the place. */
const HIGHEST_BLURRED = 80;

/** Two lines are never lower than this, nor than so many letters. */
const LOWEST_LINES = 20;
const LETTERS_HIGH = 1.5;
const LONGEST_SPLIT = 200;
/** In line heights. Two lines of a text are at most half as wide for twice the height. */
const NARROWEST_LETTER = 0.27;
/** In line heights, on the average of a text in capitals. */
const WIDEST_LETTER = 0.6;

/** Where the control shows this part of its text; empty where only OCR can tell. */
export async function boundsWithin(
  { control, text, start }: ShownText,
  part: Run,
  placement: Placement,
): Promise<TextPlace[]> {
  const role = await roleOf(control);
  // Evince places a page wrongly, but not its letters. No page scrolls by itself.
  const whole = await extentsOf(role === ROLE.page ? await parentOf(control) : control);
  const told =
    start === null
      ? []
      : await toldPlaces(control, { start: start + part.start, end: start + part.end }, whole);
  if (told.length > 0) return told.map((place) => ({ ...place, ...toScreen(placement, place) }));

  // Where a control shows other words too, or only some of them, OCR finds the place.
  const isPart = text.trim().length > part.end - part.start;
  if (isPart || whole.height <= 0 || whole.height > HIGHEST_BLURRED) return [];
  // A text that wraps shares its lines with others.
  const isOneLine = !text.trim().includes('\n') && hasRoomFor(text.length, whole);
  if (role === ROLE.static && !isOneLine) return [];
  // A paragraph of a page may tell its text again in its children, which fit it more closely.
  const isRepeated = start !== null && controlTypeOf(role) !== 'Edit' && (await childCountOf(control)) > 0;
  if (isRepeated) return [];
  // Pages tell bare text as parts of their own.
  const isText = role === ROLE.static && (await toolkitOf(control)).hasPages;
  return [{ ...toScreen(placement, whole), isControl: !isText }];
}

/** In one line. */
const hasRoomFor = (letters: number, { width, height }: PhysicalRect) =>
  width >= letters * height * NARROWEST_LETTER;

/** Where the program says that these characters are, line by line; empty where it doesn't know. */
async function toldPlaces(control: Ref, part: Run, whole: PhysicalRect): Promise<TextPlace[]> {
  for (let look = 0; look < LOOKS; look++) {
    if (look > 0) await setTimeout(LOOK_AGAIN_MS);
    const told = await textExtents(control, part.start, part.end).catch(() => null);
    const shared = told && (await roomOfShared(control, part, told));
    const text = shared ?? told;
    // The text of a spreadsheet's cell may run on beyond it.
    const seen = text && intersect(text, isSheetCell(control) ? await roomFor(text, control) : whole);
    if (!seen) continue;
    if (shared) return [{ ...seen, isControl: true }];
    const place = await (await toolkitOf(control)).placeOfText(control, part, seen, whole);
    if (!place) return [];
    const lines = (await mayWrap(control, seen, part.start)) ? await linesOf(control, part) : [];
    return lines.length > 0 ? lines.flatMap((line) => intersect(line, whole) ?? []) : [place];
  }
  return [];
}

/**
 * The most room that a text can take whose letters are all told in the place of one, such as a link in a spreadsheet; null
 * where each has a place of its own.
 */
async function roomOfShared(control: Ref, { start, end }: Run, told: PhysicalRect) {
  if (end - start === 1 || hasRoomFor(end - start, told)) return null;
  const letter = await letterExtents(control, start).catch(() => null);
  if (letter?.width !== told.width) return null;
  // The letter may be told lying on its side.
  const height = Math.max(told.width, told.height);
  return { ...told, width: Math.ceil((end - start) * height * WIDEST_LETTER), height };
}

async function mayWrap(control: Ref, { height }: PhysicalRect, start: number): Promise<boolean> {
  if (height <= LOWEST_LINES) return false;
  const letter = await letterExtents(control, start).catch(() => null);
  return letter !== null && height > LETTERS_HIGH * letter.height;
}

/**
 * The rectangle of a range that wraps holds all the other words of its lines too, and in Firefox that of one before a
 * paragraph holds the paragraph. Empty where letters tell no place.
 */
async function linesOf(control: Ref, { start, end }: Run): Promise<PhysicalRect[]> {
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
