import type { PhysicalRect } from '../../types';
import { matching } from '../matching';
import { centerOf, difference, holds } from '../rects';
import { FollowedText, type Reading } from '../typing/followedText';
import type { Screen } from '../typing/shownCommand';
import { ask, type Ref, read } from './bus';
import { extentsOf } from './extents';
import { hasState, ROLE, STATE } from './roles';
import { toolkitOf } from './toolkit';
import { attributesOf, childrenOf, isPasswordField, nameOf, roleOf, statesOf } from './tree';

/** What the keys go to, where that takes text. */
export interface Field {
  ref: Ref;
  /**
   * Enter finishes a line or a cell, starts a new line in a page, and runs what was typed in a terminal. Neither a sheet
   * nor the editor over a cell tells which cell it is.
   */
  kind: 'line' | 'page' | 'terminal' | 'cell' | 'sheet' | 'editor';
  isNumber: boolean;
  isPassword: boolean;
  name: string;
  /** In its program's coordinates. */
  bounds: PhysicalRect;
  /** Its program may hide the letters, and tell them all the same. */
  mayMask?: boolean;
  /** Its program puts each change earlier in the text than it is, by its length. */
  tellsEarly?: boolean;
}

/** Whether the keys go to a spreadsheet. */
export const isInSheet = (field?: Field | null) =>
  field ? ['cell', 'sheet', 'editor'].includes(field.kind) : false;

/** Longer texts are documents, not something a person types as one step. */
const LONGEST_FIELD = 20_000;
const MOST_PARTS = 200;
/** Boxes may stand at fractions of a pixel. */
const MOST_UNEVEN = 4;
const DEEPEST_PART = 5;
/** Stands in a text for a part with a text of its own. */
const CHILD = '\ufffc';

/** Null for a control that takes no text. */
export async function fieldOf(control: Ref): Promise<Field | null> {
  const toolkit = await toolkitOf(control);
  const ref = await toolkit.wholeField(control, await roleOf(control));
  const [attributes, name, bounds] = await Promise.all([attributesOf(ref), nameOf(ref), extentsOf(ref)]);
  // Last, because browsers still answer for what a page has taken away meanwhile.
  const [role, states, isPassword] = await Promise.all([roleOf(ref), statesOf(ref), isPasswordField(ref)]);
  if (role === ROLE.invalid || hasState(states, STATE.defunct)) throw new Error('The field is gone');
  const field = { ref, isNumber: role === ROLE.spinButton, isPassword, name, bounds };
  if (role === ROLE.terminal) return { ...field, kind: 'terminal' };
  const cells = await toolkit.cellsIn(ref, role);
  if (cells) return { ...field, kind: cells };
  if (ref === control && !(await toolkit.takesText(ref, role, states))) return null;
  // Pages often do not say that the editors in them have several lines.
  const isPage = hasState(states, STATE.multiLine) || (attributes.tag ?? 'input') !== 'input';
  const tellsEarly = toolkit.tellsEarly && hasState(states, STATE.multiLine);
  return { ...field, kind: isPage ? 'page' : 'line', tellsEarly, mayMask: toolkit.mayMask && !isPage };
}

/**
 * How a field goes on with the one that had the keyboard before: some pages build theirs anew with every letter, and a
 * code has a box for each letter, where the keyboard moves on by itself.
 */
export async function continues(
  before: Field,
  { kind, name, bounds }: Field,
): Promise<'same' | 'next' | null> {
  if (kind !== 'line' || before.kind !== 'line') return null;
  const states = await statesOf(before.ref).catch(() => null);
  const isThere = states !== null && hasState(states, STATE.focusable);
  if (!isThere) return name === before.name && holds(before.bounds, centerOf(bounds)) ? 'same' : null;
  // A page gives the keyboard to a field before it has laid it out.
  const place = await extentsOf(before.ref);
  const { x, width, height } = place;
  const isBeside = bounds.x >= x + width && bounds.x < x + 2 * width && width < 2 * height;
  return isBeside && difference({ ...bounds, x }, place) <= MOST_UNEVEN ? 'next' : null;
}

/** Null for a long document, and for a password. */
async function textOf(ref: Ref): Promise<Reading | null> {
  if (await isPasswordField(ref)) return null;
  const length = await read<number>(ref, 'Text.CharacterCount');
  if (length > LONGEST_FIELD) return null;
  const own = await ownText(ref);
  return { text: await withParts(ref, own, 0), hasParts: own.includes(CHILD) };
}

export const followText = (look: Promise<Field | null | undefined>) =>
  new FollowedText(async () => {
    const field = await look;
    return field ? textOf(field.ref) : null;
  });

// GTK 4 wants to be told the length.
const ownText = async (ref: Ref) =>
  ask<string>(ref, 'Text.GetText', 'ii', 0, await read<number>(ref, 'Text.CharacterCount'));

async function withParts(ref: Ref, text: string, depth: number): Promise<string> {
  if (!text.includes(CHILD) || depth === DEEPEST_PART) return text;
  const children = (await childrenOf(ref)).slice(0, MOST_PARTS);
  // Chromium also tells the bare texts between them as children.
  const parts = await matching(children, async (child) => (await roleOf(child)) !== ROLE.static);
  const texts = await Promise.all(
    parts.map(async (part) => {
      const own = await ownText(part).catch(() => '');
      return own ? withParts(part, own, depth + 1) : ((await attributesOf(part)).valuetext ?? '');
    }),
  );
  // Each paragraph is such a part.
  return text.split(CHILD).reduce((before, after, index) => {
    const part = texts[index - 1] ?? '';
    return `${before}${before && !/\W$/.test(before) && part ? '\n' : ''}${part}${after}`;
  });
}

/** What a terminal's window shows. */
export async function screenOf(ref: Ref): Promise<Screen> {
  const [text, caret] = await Promise.all([ownText(ref), read<number>(ref, 'Text.CaretOffset')]);
  return { text, caret };
}
