import type { BlurMark } from '../annotations';
import { newId } from '../annotations/drawShape';
import type { OcrLine, OcrWord } from '../capture';
import type { Point } from '../geometry';
import { growRect, unionRects } from '../rects';
import { areAlike, withoutSigns } from '../sensitive/alikeWords';
import { missingBlurs } from '../sensitive/missingBlurs';
import { readableText } from '../sensitive/readableText';
import { TEXT_PAD } from '../sensitive/textAreas';
import { movedWords, shiftAround } from './movedWords';

/** The text that recognition found in a screenshot. */
interface Reading {
  lines: OcrLine[];
  /** Further readings of the same picture. */
  extraLines?: OcrLine[];
}

/** Of the old and the new screenshot. */
export interface Readings {
  before: Reading;
  now: Reading;
}

interface RefitBlurs {
  blurs: BlurMark[];
  /** False when a hidden word was not found again, or when there was none: somebody has to look. */
  sure: boolean;
}

/**
 * The blurs that were drawn by hand, on the new screenshot. Each moves with the words in its row, or else with those around
 * it, or else by `shift`. What it hid may also stand elsewhere by now. So its words are covered wherever some of them stand
 * side by side, unless just these could be read side by side in the old screenshot.
 */
export function refitBlurs(blurs: readonly BlurMark[], { before, now }: Readings, shift: Point): RefitBlurs {
  const moves = movedWords(before.lines, now.lines);
  const inSight = readableText(linesOf(before), blurs);
  const refitted = blurs.map((blur) => {
    const inRow = moves.filter(({ from }) => from.y > blur.y && from.y < blur.y + blur.height);
    const by = shiftAround(blur, inRow.length > 0 ? inRow : moves) ?? shift;
    const moved = { ...blur, x: blur.x + by.x, y: blur.y + by.y };

    const hidden = wordsUnder([blur], before.lines);
    const seen = new Set(runsOf(hidden, inSight).map(inAnyOrder));
    const found = runsOf(hidden, linesOf(now))
      .filter((run) => !seen.has(inAnyOrder(run)))
      .map((run) => ({ ...blur, id: newId(), ...growRect(unionRects(run)!, TEXT_PAD) }));

    const again = wordsUnder([moved, ...found], linesOf(now));
    const sure = hidden.length > 0 && hidden.every((word) => again.some((other) => areAlike(word, other)));
    return { moved, found, sure };
  });
  const moved = refitted.map((each) => each.moved);
  const found = refitted.flatMap((each) => each.found);
  return { blurs: [...moved, ...missingBlurs(found, moved)], sure: refitted.every(({ sure }) => sure) };
}

const linesOf = ({ lines, extraLines = [] }: Reading) => [...lines, ...extraLines];

/** What the blurs hide of each word. */
function wordsUnder(blurs: readonly BlurMark[], lines: readonly OcrLine[]): string[] {
  const readable = readableText(lines, blurs).flatMap(({ words }) => words);
  return lines
    .flatMap(({ words }) => words)
    .map(({ text }, at) => {
      const isHidden = (letter: string, place: number) => letter !== readable[at]!.text[place];
      return withoutSigns(text.split('').filter(isHidden).join(''));
    })
    .filter(Boolean);
}

/** Where some of these words stand side by side. */
function runsOf(wanted: readonly string[], lines: readonly OcrLine[]): OcrWord[][] {
  const runs = lines.flatMap(({ words }) => {
    const found: OcrWord[][] = [[]];
    for (const word of words) {
      if (wanted.some((other) => areAlike(other, withoutSigns(word.text)))) found.at(-1)!.push(word);
      else found.push([]);
    }
    return found;
  });
  return runs.filter((run) => run.length > 0);
}

const inAnyOrder = (run: readonly OcrWord[]) =>
  run
    .map(({ text }) => withoutSigns(text).toLowerCase())
    .sort()
    .join(' ');
