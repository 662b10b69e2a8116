import { setTimeout } from 'node:timers/promises';
import type { PhysicalRect } from '../../types';
import { connectX11 } from '../../x11/connection';
import { centerOf, intersect } from '../rects';
import { type DesktopWindow, windowAt } from '../windows';
import { ask, askAll, type Ref, read } from './bus';
import { type Frame, frameOf } from './element';
import { extentsOf, toScreen } from './placement';
import { ROLE, STATE } from './roles';
import { nameOf, roleOf, visibleControls } from './tree';

/** Texts longer than this are read only where they can be seen. */
const LONGEST_WHOLE = 20_000;
const SCREEN = 0;
const LOOKS = 2;
const LOOK_AGAIN_MS = 50;

interface TextPart {
  text: string;
  /** Where in the control's text the part begins. */
  start: number;
}

async function visiblePart(control: Ref): Promise<TextPart> {
  const length = await read<number>(control, 'Text.CharacterCount');
  let start = 0;
  let end = length;
  if (length > LONGEST_WHOLE) {
    const { x, y, width, height } = await extentsOf(control);
    const offsetAt = (px: number, py: number) =>
      ask<number>(control, 'Text.GetOffsetAtPoint', 'iiu', px, py, SCREEN);
    start = Math.max(0, await offsetAt(x + 1, y + 1));
    end = await offsetAt(x + width - 2, y + height - 2);
    if (end <= start) end = start + LONGEST_WHOLE;
    end = Math.min(length, end + 1, start + LONGEST_WHOLE);
  }
  return { text: await ask<string>(control, 'Text.GetText', 'ii', start, end), start };
}

/** What a control shows: its text, or its name when it is not made of text. */
async function shownText(control: Ref): Promise<TextPart & { isText: boolean }> {
  const part = await visiblePart(control).catch(() => null);
  // Texts that consist of other controls hold one placeholder for each.
  if (part && /[^\s\ufffc]/.test(part.text)) return { ...part, isText: true };
  return { text: await nameOf(control), start: 0, isText: false };
}

async function readableControls(frame: Frame, onlyFields: boolean): Promise<Ref[]> {
  const states = onlyFields ? [STATE.editable] : [];
  const controls = await visibleControls(frame.ref, { states });
  const roles = await Promise.all(controls.map((control) => roleOf(control).catch(() => 0)));
  return controls.filter((_, index) => roles[index] !== ROLE.passwordText);
}

/** All texts that the window shows, without what stands in password fields. */
export async function textsIn(window: DesktopWindow): Promise<string[]> {
  const frame = await frameOf(window);
  if (!frame) return [];
  const controls = await readableControls(frame, false);
  const texts = await Promise.all(controls.map((control) => shownText(control).catch(() => null)));
  return [...new Set(texts.flatMap((part) => part?.text.trim() || []))];
}

/** For each text the places where the window shows it. */
export async function boundsOfTexts(
  window: DesktopWindow,
  texts: readonly string[],
  onlyFields: boolean,
): Promise<PhysicalRect[][]> {
  const found: PhysicalRect[][] = texts.map(() => []);
  const frame = await frameOf(window);
  if (!frame) return found;
  await Promise.all(
    (await readableControls(frame, onlyFields)).map(async (control) => {
      const shown = await shownText(control).catch(() => null);
      if (!shown) return;
      for (const [index, text] of texts.entries()) {
        for (const at of occurrences(shown.text, text)) {
          const start = shown.start + at;
          const range = shown.isText ? ([start, start + text.length] as const) : null;
          const told = await boundsWithin(control, range).catch(() => null);
          const bounds = told && toScreen(frame.placement, told);
          if (bounds && (await isSeen(window, bounds))) found[index]!.push(bounds);
        }
      }
    }),
  );
  return found;
}

/** Texts that are scrolled out of the window have a place too. Menus and lists reach beyond it. */
async function isSeen(window: DesktopWindow, bounds: PhysicalRect): Promise<boolean> {
  if (intersect(bounds, window.bounds)) return true;
  const there = await windowAt(await connectX11(), centerOf(bounds));
  return there?.handle === window.handle;
}

function occurrences(text: string, part: string): number[] {
  const found: number[] = [];
  if (!part) return found;
  for (let at = text.indexOf(part); at >= 0; at = text.indexOf(part, at + part.length)) found.push(at);
  return found;
}

/** Where the control shows this part of its text; without a range, or when it cannot tell, the whole control. */
async function boundsWithin(control: Ref, range: readonly [number, number] | null): Promise<PhysicalRect> {
  const whole = await extentsOf(control);
  for (let look = 0; range && look < LOOKS; look++) {
    // Browsers lay out the places of single letters only when somebody has asked for them.
    if (look > 0) await setTimeout(LOOK_AGAIN_MS);
    const [x, y, width, height] = await askAll<[number, number, number, number]>(
      control,
      'Text.GetRangeExtents',
      'iiu',
      ...range,
      SCREEN,
    );
    const part = intersect({ x, y, width, height }, whole);
    if (part) return part;
  }
  return whole;
}
