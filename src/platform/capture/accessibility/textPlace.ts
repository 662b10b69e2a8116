import type { PhysicalRect } from '../../types';

/** The estimate may be off by this share of the line, and by a letter. */
const ERROR = 0.03;

/** About how wide a text is in a proportional font, in average letters. */
function widthOf(text: string): number {
  const count = (letters: RegExp) => text.match(letters)?.length ?? 0;
  return (
    text.length -
    0.5 * count(/[ijlIft.,:;'|! ]/g) -
    0.35 * count(/[r()-]/g) +
    0.25 * count(/[A-HK-Z]/g) +
    0.55 * count(/[mwMW@]/g)
  );
}

/** Where a part of one line of text stands, for programs that tell only the place of the whole line. */
export function estimatePlace(line: PhysicalRect, text: string, start: number, end: number): PhysicalRect {
  const unit = line.width / widthOf(text);
  const margin = unit + line.width * ERROR;
  const left = Math.max(0, Math.floor(widthOf(text.slice(0, start)) * unit - margin));
  const right = Math.min(line.width, Math.ceil(widthOf(text.slice(0, end)) * unit + margin));
  return { ...line, x: line.x + left, width: right - left };
}
