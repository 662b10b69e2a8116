// Coordinates are points from the page's top-left corner.
import { cleanText } from '../text';
import { inReadingDirection } from './rightToLeft';

export interface TextLine {
  page: number;
  x: number;
  y: number;
  width: number;
  size: number;
  text: string;
  bold: boolean;
  /** A list item whose dot is drawn, not written. */
  bullet?: boolean;
  /** The line that was painted before this one was begun. */
  after?: TextLine | undefined;
}

/** A piece of a line, as a PDF paints it. */
export type TextRun = TextLine;

interface OpenLine extends TextLine {
  runs: TextRun[];
}

// Gaps, as shares of the font size.
/** A smaller one is kerning within a word. */
const WORD_GAP = 0.15;
/** Within this gap a symbol belongs to the line. The next cell of a table is further away. */
const BESIDE = 0.4;
/** No two words of a line are this far apart. */
const INDENT = 0.8;

/** A page with more is a plan, whose labels have no order, and too many to compare each with all others. */
export const MANY_LINES = 3000;

type Span = Pick<TextLine, 'x' | 'width'>;

const endOf = ({ x, width }: Span) => x + width;
export const isLevel = (run: TextRun, line: TextLine) =>
  Math.abs(line.y - run.y) < Math.max(2, 0.45 * run.size);
/** Whether two things share a part of the page's width, whatever their heights. */
export const isOver = (one: Span, other: Span, slack = 0) =>
  one.x < endOf(other) + slack && other.x < endOf(one) + slack;

/** A shadow is the same text once more, with a slight offset. */
const isShadow = (run: TextRun, other: TextRun) =>
  run.text === other.text && Math.abs(run.x - other.x) < run.width / 2;

/** Joins the pieces of each line, in the order in which the lines were begun. */
function linesOfPage(runs: TextRun[]): OpenLine[] {
  const lines: OpenLine[] = [];
  let last: OpenLine | undefined;
  for (const run of runs) {
    let line = last && isLevel(run, last) ? last : undefined;
    if (!line && !run.text.trim()) continue;
    if (lines.length < MANY_LINES)
      line ??= lines.find((one) => isLevel(run, one) && isOver(run, one, BESIDE * run.size));
    if (line) {
      const end = Math.max(endOf(line), endOf(run));
      line.x = Math.min(line.x, run.x);
      line.width = end - line.x;
      if (!line.runs.some((one) => isShadow(run, one))) line.runs.push(run);
    } else {
      line = { ...run, runs: [run], after: last };
      lines.push(line);
    }
    last = line;
  }
  return lines;
}

export function toLines(runs: TextRun[]): TextLine[] {
  const pages = new Map<number, TextRun[]>();
  for (const run of runs) {
    if (!run.text) continue;
    const page = pages.get(run.page);
    if (page) page.push(run);
    else pages.set(run.page, [run]);
  }
  return [...pages.values()].flatMap(linesOfPage).map(finished);
}

/** Arabic letters in the shapes that they have within a word, which nobody types. PDF.js leaves these. */
const SHAPED = /[\ufe80-\ufefc]/g;

/** The same object, as the next line may refer to it. */
function finished(line: OpenLine): TextLine {
  const { runs } = line;
  return Object.assign(line, {
    size: Math.max(...runs.map(({ size }) => size)),
    text: cleanText(joined(withoutLetterSpacing(inReadingDirection(runs)))).replace(SHAPED, (letter) =>
      letter.normalize('NFKC'),
    ),
    bold: runs.every(({ bold, text }) => bold || !text.trim()),
  });
}

/** Word's bullet of the second level is a letter. */
function hasLetterBullet(runs: TextRun[]): boolean {
  const [first, second] = runs.filter(({ text }) => text.trim());
  return first?.text.trim() === 'o' && !!second && second.x - endOf(first) > INDENT * second.size;
}

const SIGNS = '0123456789+-–−';
const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁻';
const raised = (text: string) => text.replace(/\S/g, (sign) => RAISED[SIGNS.indexOf(sign)]!);

/** Exponents and footnote marks are small and stand above the line. */
function isRaised({ text, y, size }: TextRun, base: TextRun): boolean {
  const rise = base.y + base.size - (y + size);
  return /^[\d+–−-]+\s*$/.test(text) && size < base.size && rise > 0.2 * base.size;
}

/** PDF.js takes wide gaps between letters for blanks. Those between words are pieces of their own. */
function withoutLetterSpacing(runs: TextRun[]): TextRun[] {
  const text = runs.map((run) => run.text).join(' ');
  const isSpaced = /(?:\p{Lu} ){4}/u.test(text) && !/\p{Lu}{3}|[^\p{Lu}\s]/u.test(text);
  return isSpaced ? runs.map((run) => ({ ...run, text: run.text.replace(/(?<=\S) (?=\S)/g, '') })) : runs;
}

function joined(runs: TextRun[]): string {
  let [base] = runs;
  const text = runs.reduce((text, run, index) => {
    const before = runs[index - 1] ?? run;
    const gap = Math.max(run.x - endOf(before), before.x - endOf(run));
    if (gap > WORD_GAP * run.size) text += ' ';
    if (/\S$/.test(text) && isRaised(run, base!)) return text + raised(run.text);
    base = run;
    return text + run.text;
  }, '');
  if (runs.some(({ bullet }) => bullet)) return `• ${text}`;
  return hasLetterBullet(runs) ? text.replace('o', '◦') : text;
}

/** The font size that most characters have. */
export function bodySize(lines: TextLine[]): number {
  const weights = new Map<number, number>();
  for (const { size, text } of lines) {
    const rounded = Math.round(size * 2) / 2;
    weights.set(rounded, (weights.get(rounded) ?? 0) + text.length);
  }
  return [...weights].sort((a, b) => b[1] - a[1])[0]?.[0] ?? 10;
}
