import type { Stroke } from './keyboard';
import { KEY, UNKNOWN } from './keysyms';

const WORD = /\S+\s*$/;

/** A line as its keys have written it, with the caret between its two parts. Every shell edits it so. */
export interface TypedLine {
  before: string;
  after: string;
  /** Whether another key, such as Tab, has written something that only the terminal knows. */
  isUnknown: boolean;
}

export const EMPTY_LINE: TypedLine = { before: '', after: '', isUnknown: false };

const withoutLast = (text: string) => Array.from(text).slice(0, -1).join('');
const withoutFirst = (text: string) => Array.from(text).slice(1).join('');

/** By the keys' names, and by the letters that do the same with Ctrl. */
const EDITS: Record<string | number, (line: TypedLine) => Partial<TypedLine>> = {
  [KEY.backspace]: ({ before }) => ({ before: withoutLast(before) }),
  [KEY.delete]: ({ after }) => ({ after: withoutFirst(after) }),
  [KEY.left]: ({ before, after }) => {
    const rest = withoutLast(before);
    return { before: rest, after: before.slice(rest.length) + after };
  },
  [KEY.right]: ({ before, after }) => {
    const rest = withoutFirst(after);
    return { before: before + after.slice(0, after.length - rest.length), after: rest };
  },
  [KEY.home]: ({ before, after }) => ({ before: '', after: before + after }),
  [KEY.end]: ({ before, after }) => ({ before: before + after, after: '' }),
  u: ({ after }) => (after ? { before: '' } : EMPTY_LINE),
  k: () => ({ after: '' }),
  w: ({ before }) => ({ before: before.replace(WORD, '') }),
  c: () => EMPTY_LINE,
  l: () => ({}),
};
/** Letters that do with Ctrl what another key does. */
const SAME: Record<string, number> = {
  h: KEY.backspace,
  d: KEY.delete,
  b: KEY.left,
  f: KEY.right,
  a: KEY.home,
  e: KEY.end,
};

export function edited(line: TypedLine, stroke: Stroke): TypedLine {
  if (stroke.kind === 'modifier') return line;
  if (stroke.kind === 'text') {
    const isUnknown = line.isUnknown || stroke.text.includes(UNKNOWN);
    return { ...line, before: line.before + stroke.text, isUnknown };
  }
  const { sign, letter = '', isCtrl, isAlt } = stroke;
  const edit = isAlt ? undefined : EDITS[isCtrl ? (SAME[letter] ?? letter) : sign];
  const next = edit ? { ...line, ...edit(line) } : { ...line, isUnknown: true };
  return next.before || next.after || next.isUnknown ? next : EMPTY_LINE;
}
