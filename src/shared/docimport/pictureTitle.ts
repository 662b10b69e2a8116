// Titles of steps that begin with a picture.
import type { Passage } from './passages';
import { TITLE_MAX } from './splitTitle';

/** The nearest short line above a picture titles it, or else the nearest line. */
export function captionIn(parts: Passage[]): number {
  const short = parts.findLastIndex(({ text }) => text.length <= TITLE_MAX);
  return short < 0 ? parts.length - 1 : short;
}

export const UNTITLED = 'Screenshot';
const CONTINUED = ' (continued)';

export function continued(title: string): string {
  const isFull = title.endsWith(CONTINUED) || title.length + CONTINUED.length > TITLE_MAX;
  return title === UNTITLED || isFull ? title : title + CONTINUED;
}
