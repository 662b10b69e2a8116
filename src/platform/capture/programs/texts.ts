// The texts that a window shows, and where they stand.
import type { PhysicalRect } from '../../types';
import { connectX11 } from '../../x11/connection';
import { matching } from '../matching';
import { centerOf, difference, intersect } from '../rects';
import { inkIn } from '../screen/patch';
import { type Pictured, placeInPicture } from '../screen/pictured';
import { type DesktopWindow, windowAt } from '../screen/windows';
import { within } from '../within';
import { Budget } from './budget';
import { ask, type Ref, read } from './bus';
import { extentsOf, textOffsetAt } from './extents';
import { type Frame, frameOf } from './frame';
import { withSpaces } from './joinedTexts';
import { mainDocumentOf } from './mainDocument';
import { toProgram, toScreen } from './placement';
import { ROLE, STATE, showsItsName } from './roles';
import { isSheetCell } from './sheet';
import { boundsWithin, type ShownText } from './textBounds';
import { toolkitOf } from './toolkit';
import type { Run } from './toolkits/base';
import { childCountOf, hasInterface, nameOf, roleOf } from './tree';
import { visibleControls, type Wanted } from './visibleControls';

/** Texts longer than this are read only where they can be seen. */
const LONGEST_WHOLE = 20_000;
/** Shares of the time limit: for finding the controls, and for everything, so that the answer is in time. */
const FOR_SEARCH = 0.6;
const FOR_DOCUMENT = 0.85;
const FOR_ALL = 0.9;
const LAST_ANSWERS_MS = 20;
/** For the toolbars around a document: no walk of theirs ends. */
const AROUND_MS = 1200;
/** Whoever has just asked for the texts asks at once where some of them stand, on a busy computer a little later. */
const READING_KEPT_MS = 3000;

interface Reading {
  frame: Frame | null;
  shown: ShownText[];
  /** Whether there was time for all, toolbars aside. */
  isWhole: boolean;
}

let lastReading: (Reading & { window: DesktopWindow; at: number }) | null = null;

/** All texts that the window shows, without what stands in password fields. */
export async function textsIn(window: DesktopWindow, timeoutMs: number): Promise<string[]> {
  lastReading = null;
  const budget = new Budget(timeoutMs * FOR_ALL);
  const reading = await readWindow(window, false, budget);
  const texts = [window.title, ...(await withSpaces(reading.shown, budget))];
  lastReading = { ...reading, window, at: Date.now() };
  return [...new Set(texts.flatMap((text) => text.trim() || []))];
}

/** A program that is only busy answers between two pieces of work; a frozen one never does. */
const ANSWER_MS = 1000;

/** Whether the window had no time to tell all its texts, or where they stand, and is not frozen. */
export async function mayTellMore(window: DesktopWindow): Promise<boolean> {
  return !lastReading?.isWhole && (await within(ANSWER_MS, frameOf(window), null)) !== null;
}

/** For each text the places where the window shows it. */
export async function boundsOfTexts(
  window: DesktopWindow,
  texts: readonly string[],
  onlyFields: boolean,
  timeoutMs: number,
  pictured: Pictured = async () => null,
): Promise<PhysicalRect[][]> {
  const budget = new Budget(timeoutMs * FOR_ALL);
  const known = onlyFields ? null : readingKeptOf(window);
  const reading = known ?? (await readWindow(window, onlyFields, budget));
  const places = await locate(window, reading, texts, pictured, budget);
  if (lastReading && budget.left === 0) lastReading.isWhole = false;
  return places;
}

/**
 * What `valuesIn` finds in the texts that the window shows in and around an area, and the places of each. Leaves out
 * spreadsheets, whose cells may only be asked for sparingly.
 */
export async function valuesNear(
  window: DesktopWindow,
  area: PhysicalRect,
  valuesIn: (text: string) => string[],
  timeoutMs: number,
  pictured: Pictured,
) {
  const budget = new Budget(timeoutMs);
  const frame = await frameOf(window);
  if (!frame) return { values: [], places: [] };
  const near = { ...area, ...toProgram(frame.placement, area) };
  const controls = await visibleControls(frame.ref, {
    near,
    cells: true,
    timeoutMs: budget.left * FOR_SEARCH,
  });
  const shown = (await budget.map(controls, shownText)).filter((one) => one !== null);
  const values = [...new Set(shown.flatMap(({ text }) => valuesIn(text)))];
  return { values, places: await locate(window, { frame, shown }, values, pictured, budget) };
}

async function locate(
  window: DesktopWindow,
  { frame, shown }: Pick<Reading, 'frame' | 'shown'>,
  texts: readonly string[],
  pictured: Pictured,
  budget: Budget,
): Promise<PhysicalRect[][]> {
  if (!frame) return texts.map(() => []);
  const hits = shown.flatMap((part) =>
    texts.flatMap((text, index) => occurrences(part.text, text).map((run) => ({ part, index, run }))),
  );
  const located = await budget.map(hits, async ({ part, index, run }) => {
    const places = await boundsWithin(part, run, frame.placement);
    const seen = await matching(places, (place) => isSeen(window, place));
    return seen.map(({ isControl, ...place }) => {
      const text = isControl || places.length > 1 ? null : texts[index]!;
      return { index, place, text, bounds: place as PhysicalRect | null };
    });
  });
  const otherTextsAt = textPlaces(frame, shown, budget);
  // Only pictures are compared, which needs no time of the program, and menus must not be hidden.
  const compared = located.flat().map(async (one) => {
    const others = () => otherTextsAt(one.place, texts[one.index]!);
    one.bounds = await placeInPicture(window, { ...one, others }, pictured);
  });
  await Promise.allSettled(compared);
  return texts.map((_, at) => located.flat().flatMap(({ index, bounds }) => (index === at && bounds) || []));
}

/** Finds the places of texts that overlap a place, other than the one that belongs there. */
function textPlaces({ placement }: Frame, shown: readonly ShownText[], budget: Budget) {
  const isOwn = ({ start, text }: ShownText) => start !== null && !text.includes('\ufffc');
  let placed: Promise<{ part: ShownText; bounds: PhysicalRect }[]> | undefined;
  return async (place: PhysicalRect, own: string): Promise<PhysicalRect[]> => {
    placed ??= new Budget(budget.left).map(shown.filter(isOwn), async (part) => ({
      part,
      bounds: toScreen(placement, await extentsOf(part.control)),
    }));
    const there = (await placed).filter(
      ({ part: { text }, bounds }) =>
        intersect(bounds, place) && !text.includes(own) && !own.includes(text.trim()),
    );
    const places = await new Budget(budget.left).map(there, ({ part }) =>
      boundsWithin(part, { start: 0, end: part.text.length }, placement),
    );
    return places.flat();
  };
}

function readingKeptOf({ handle, bounds }: DesktopWindow): Reading | null {
  if (lastReading?.window.handle !== handle || Date.now() - lastReading.at >= READING_KEPT_MS) return null;
  return difference(lastReading.window.bounds, bounds) === 0 ? lastReading : null;
}

/** The main document comes first, and what stands around it gets the time that is left. */
async function readWindow(window: DesktopWindow, onlyFields: boolean, budget: Budget): Promise<Reading> {
  const frame = await frameOf(window);
  if (!frame) return { frame, shown: [], isWhole: budget.left > 0 };
  const { ref, placement } = frame;
  const showsInk = inkIn(window.bounds);
  const wanted: Wanted = onlyFields
    ? { states: [STATE.editable] }
    : { cells: (cell) => showsInk(toScreen(placement, cell)) };
  const readBranch = async (root: Ref, time: Budget, share: number, without?: Ref | null) => {
    const search = new Budget(time.left * share);
    const controls = await visibleControls(root, { ...wanted, without, timeoutMs: search.left });
    const isFound = search.left > 0;
    const shown = (await time.map(controls, shownText)).filter((one): one is ShownText => !!one?.text);
    return { shown, isWhole: isFound && time.left > 0 };
  };
  const nothing = { shown: [], isWhole: false };
  const document = onlyFields ? null : await mainDocumentOf(ref, budget.left * FOR_SEARCH);
  const inside = document ? await readBranch(document, budget, FOR_DOCUMENT) : null;
  const time = inside ? new Budget(Math.min(budget.left, AROUND_MS)) : budget;
  const around = time.left > 0 ? readBranch(ref, time, FOR_SEARCH, document) : Promise.resolve(nothing);
  const outside = await within(time.left + LAST_ANSWERS_MS, around, nothing);
  return { frame, shown: [...(inside?.shown ?? []), ...outside.shown], isWhole: (inside ?? outside).isWhole };
}

/** What a control shows: its text, or its name when it is not made of text. */
async function shownText(control: Ref): Promise<ShownText | null> {
  if (isSheetCell(control)) {
    return { control, text: await ask<string>(control, 'Text.GetText', 'ii', 0, -1), start: 0 };
  }
  const role = await roleOf(control);
  if (role === ROLE.passwordText) return null;
  const part = await visiblePart(control).catch(() => null);
  // Texts that consist of other controls hold one placeholder for each.
  if (part && /[^\s\ufffc]/.test(part.text)) return part;
  // The name of a page, a region or a picture describes it and is nowhere to be seen.
  if (!showsItsName(role) || (part && role === ROLE.tableCell)) return null;
  if (part?.text && role !== ROLE.pageTab && (await childCountOf(control)) > 0) return null;
  return { control, text: await nameOf(control), start: null };
}

/** Null where it has no text. */
async function visiblePart(control: Ref): Promise<ShownText | null> {
  const { hasPages } = await toolkitOf(control);
  // Other programs log a warning when a control without a text is asked for it.
  if (!hasPages && !(await hasInterface(control, 'Text'))) return null;
  const length = await read<number>(control, 'Text.CharacterCount');
  if (length === 0) return { control, text: '', start: 0 };
  let start = 0;
  let end = length;
  if (length > LONGEST_WHOLE) {
    const { x, y, width, height } = await extentsOf(control);
    start = Math.max(0, await textOffsetAt(control, { x: x + 1, y: y + 1 }));
    end = await textOffsetAt(control, { x: x + width - 2, y: y + height - 2 });
    if (end <= start) end = start + LONGEST_WHOLE;
    end = Math.min(length, end + 1, start + LONGEST_WHOLE);
  }
  return { control, text: await ask<string>(control, 'Text.GetText', 'ii', start, end), start };
}

/** Texts that are scrolled out of the window have a place too. Menus and lists reach beyond it. */
async function isSeen(window: DesktopWindow, bounds: PhysicalRect): Promise<boolean> {
  if (intersect(bounds, window.bounds)) return true;
  const there = await windowAt(await connectX11(), centerOf(bounds));
  return there?.handle === window.handle;
}

function occurrences(text: string, part: string): Run[] {
  const found: Run[] = [];
  if (!part) return found;
  for (let at = text.indexOf(part); at >= 0; at = text.indexOf(part, at + part.length))
    found.push({ start: at, end: at + part.length });
  return found;
}
