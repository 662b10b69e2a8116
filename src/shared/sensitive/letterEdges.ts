import type { OcrWord } from '../capture';

/**
 * Where each letter of a word begins, and where the last one ends. Null where recognition has not told it: letters
 * differ too much in width for a guess. Places out of order are no better, and in a text that lies on its side all
 * letters begin in one column.
 */
export function letterEdges({ text, x, width, letters }: OcrWord): number[] | null {
  if (letters?.length !== text.length) return null;
  const edges = [x, ...letters.slice(1), x + width];
  return edges.every((edge, at) => at === 0 || edge > edges[at - 1]!) ? edges : null;
}
