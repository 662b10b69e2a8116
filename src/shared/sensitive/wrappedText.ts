// Text that goes on in the next line, in a paragraph or a cell.
import type { OcrLine, OcrWord } from '../capture';
import type { ImageRect } from '../geometry';
import { isBelow, isNextLine, unionRects } from '../rects';
import type { QueryPattern, WordSpan } from './textAreas';

/** Words in one line or several that the query may begin with. */
interface Run {
  text: string;
  /** One for each line. */
  rows: WordSpan[][];
  isBroken: boolean;
  /** Which word of the query comes last, and what of it has been read. */
  at: number;
  last: string;
  /** How long the first part of `last` is: the query's word begins there, as another run begins with the next part. */
  first: number;
  /** The last line, and which of its words comes next. */
  line: readonly OcrWord[];
  next: number;
  /** Where the next cell begins: the text doesn't go on there. */
  end: number;
}

/** A word that a line's end may break. */
export interface CutWord {
  /** Each as it may have been read. */
  letters: RegExp[];
  /** How many more may be misread as any other, as two, or as none. */
  spare: number;
}

/** Whether the text ends within the word, which begins before this place. */
function endsInWord(text: string, before: number, word: CutWord): boolean {
  for (let start = 0; start < before; start++)
    if (!/[\p{L}\p{N}]/u.test(text[start - 1] ?? '') && isBeginning(text, start, word)) return true;
  return false;
}

/** Whether the rest of the text is the beginning of the word, and not all of it. */
function isBeginning(text: string, start: number, { letters, spare }: CutWord): boolean {
  /** How many letters were misread up to each place that can have been reached. */
  let reached = new Map([[start, 0]]);
  let isCut = false;
  for (const [which, letter] of letters.entries()) {
    isCut ||= which > 0 && reached.has(text.length);
    const next = new Map<number, number>();
    const reach = (at: number, misread: number) => next.set(at, Math.min(misread, next.get(at) ?? misread));
    for (const [at, misread] of reached) {
      letter.lastIndex = at;
      if (letter.test(text)) reach(letter.lastIndex, misread);
      if (which > 0 && misread < spare)
        for (const end of [at, at + 1, at + 2]) if (end <= text.length) reach(end, misread + 1);
    }
    reached = next;
  }
  return isCut && reached.get(text.length) !== 0;
}

/** In line heights. */
const ALIGNED = 1 / 3;

/** Whether one may stand above the other in a cell: at its left, at its right or in its middle. */
function isAligned(one: ImageRect, other: ImageRect): boolean {
  const [left, right] = [other.x - one.x, other.x + other.width - one.x - one.width];
  const most = ALIGNED * Math.max(one.height, other.height);
  return [left, right, (left + right) / 2].some((shift) => Math.abs(shift) <= most);
}

/** Whether the next cell may begin where this word does: none in the line crosses that place. */
const partsAt = (line: readonly OcrWord[], { x, height }: OcrWord) =>
  line.every((word) => word.x >= x - ALIGNED * height || word.x + word.width <= x + ALIGNED * height);

type Line = readonly OcrWord[];

/** In line heights: more than there ever is between two lines of a text. */
const FAR = 3;

/** Finds the lines in which the text of one may go on: looking through all for each word would take long. */
function linesNear(lines: readonly OcrLine[]): (line: Line) => readonly Line[] {
  const all = lines.map(({ words }) => ({
    words,
    top: Math.min(...words.map(({ y }) => y)),
    bottom: Math.max(...words.map(({ y, height }) => y + height)),
    height: Math.max(...words.map(({ height }) => height)),
  }));
  const search = (line: Line) => {
    const own = all.find(({ words }) => words === line)!;
    const isNear = ({ top, bottom, height }: typeof own) =>
      bottom > own.top && top < own.bottom + FAR * Math.max(height, own.height);
    return all.filter(isNear).map(({ words }) => words);
  };
  const known = new Map<Line, readonly Line[]>();
  return (line) => {
    const near = known.get(line) ?? search(line);
    known.set(line, near);
    return near;
  };
}

/** Where the text may go on in the next line. Narrow cells are often read as one line with those beside them. */
function wordsBelow({ rows, line, next }: Run, lines: readonly Line[]): [Line, number][] {
  const own = rows.at(-1)!.map(({ word }) => word);
  const box = unionRects(own)!;
  const beside = line[next];
  const below = lines.flatMap((words) =>
    [...words.keys()]
      .filter((at) => {
        const isNext = !beside && at === 0 && isNextLine(line, words);
        const isInCell = isBelow(own, words[at]!) && isAligned(box, words[at]!);
        return words !== line && (isNext || (isInCell && (!beside || partsAt(words, beside))));
      })
      .map((at): [Line, number] => [words, at]),
  );
  // Small print may have two lines within reach.
  const bottom = Math.min(...below.map(([words, at]) => words[at]!.y + words[at]!.height));
  return below.filter(([words, at]) => words[at]!.y < bottom);
}

function startOf(line: readonly OcrWord[], first: number): Run {
  const word = line[first]!;
  const { text } = word;
  const rows = [[{ word, start: 0, end: text.length }]];
  return {
    text,
    rows,
    isBroken: false,
    at: 0,
    last: text,
    first: text.length,
    line,
    next: first + 1,
    end: Infinity,
  };
}

/** The run and one more word, in its last line or in another. */
function withWord(run: Run, blank: '' | ' ', line: readonly OcrWord[], which: number): Run {
  const word = line[which]!;
  const text = run.text + blank + word.text;
  const span = { word, start: text.length - word.text.length, end: text.length };
  return {
    text,
    rows: line === run.line ? [...run.rows.slice(0, -1), [...run.rows.at(-1)!, span]] : [...run.rows, [span]],
    isBroken: run.isBroken || !blank,
    at: run.at + blank.length,
    last: blank ? word.text : run.last + word.text,
    first: blank ? word.text.length : run.first,
    line,
    next: which + 1,
    end: line === run.line ? run.end : Math.min(run.end, run.line[run.next]?.x ?? Infinity),
  };
}

/** In one picture. Usually there are some hundreds; a long text in a table of equal values would take millions. */
const MOST_STEPS = 10_000;

/** Reports the rows of each text that goes on in another line. `report` tells whether the text is in all of them. */
export function findWrapped(
  lines: readonly OcrLine[],
  { whole, alone, words }: QueryPattern,
  report: (rows: Run['rows'], match: RegExpExecArray) => boolean,
): void {
  const near = linesNear(lines);
  const numbers = new Map<Line, number>(lines.map(({ words }, at) => [words, at]));
  /** What was found from a word on, by its place and the text up to there. */
  const known = new Map<string, RegExpExecArray | undefined>();

  /** Equal values and further readings lead to a word in many ways. After the first, only the rows before it are new. */
  function goOn(run: Run): RegExpExecArray | undefined {
    const { text, rows, isBroken, first, line, next, end } = run;
    const key = [numbers.get(line), next, rows.at(-1)!.length, isBroken, first, end, text].join(' ');
    const match = known.get(key);
    if (match) report(rows.slice(0, -1), match);
    if (known.has(key)) return match;
    known.set(key, undefined);
    const found = follow(run);
    known.set(key, found);
    return found;
  }

  function follow(run: Run): RegExpExecArray | undefined {
    if (known.size > MOST_STEPS) return;
    const { text, rows, at, last, line, next } = run;
    const isLast = at === words.length - 1;
    const matches = isLast && rows.length > 1 ? [...text.matchAll(run.isBroken ? alone : whole)] : [];
    const found: (RegExpExecArray | undefined)[] = matches.filter((match) => report(rows, match));
    const isComplete = !isLast && words[at]!.complete.test(last);
    const isCut = endsInWord(last, run.first, words[at]!.cut);
    const beside = line[next];
    const isInCell = beside && beside.x < run.end - ALIGNED * beside.height;
    if (isComplete && isInCell) found.push(goOn(withWord(run, ' ', line, next)));
    if (isComplete || isCut)
      for (const [below, first] of wordsBelow(run, near(line))) {
        if (isComplete) found.push(goOn(withWord(run, ' ', below, first)));
        if (isCut) found.push(goOn(withWord(run, '', below, first)));
      }
    return found.find(Boolean);
  }

  for (const { words } of lines) for (const first of words.keys()) follow(startOf(words, first));
}
