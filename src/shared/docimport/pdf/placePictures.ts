import type { Rect } from '../../geometry';
import type { TextLine } from './lines';

export interface PlacedImage extends Rect {
  page: number;
  image: number;
}

/** How far a list may stand to the right of its heading, as a share of the font size. */
const MAX_INDENT = 4;

/**
 * Where the columns after a page's first begin: at lines that go on higher up, to the right of all text before
 * them. In a table, text further left follows again.
 */
function startsOf(lines: TextLine[], lowestPicture: number): number[] {
  return lines.flatMap(({ x, y, size }, at) => {
    const isAfterAll = (start: number) => lines.every((line, index) => index >= at || line.x < start - size);
    if (at === 0 || y >= lines[at - 1]!.y || !isAfterAll(x)) return [];
    const column = lines.slice(at).filter((line) => line.y <= lowestPicture);
    const start = Math.min(x, ...column.map((line) => line.x));
    return x - start < MAX_INDENT * size && isAfterAll(start) ? [start] : [];
  });
}

/** Tells the column, from 0, that a place is in. Only pages with pictures are divided. */
function columnsOf(lines: TextLine[], pictures: PlacedImage[]) {
  const starts = new Map<number, number[]>();
  for (const page of new Set(pictures.map((picture) => picture.page))) {
    const bottoms = pictures.filter((picture) => picture.page === page).map(({ y, height }) => y + height);
    const text = lines.filter((line) => line.page === page);
    starts.set(page, startsOf(text, Math.max(...bottoms)));
  }
  return (page: number, x: number) => (starts.get(page) ?? []).filter((start) => start <= x).length;
}

/** A step that stands beside its screenshot, as in a table, starts above the middle of it. */
function isAbove({ x, y, width, height }: PlacedImage, text: TextLine): boolean {
  const isBeside = text.x < x || text.x > x + width;
  return y + (isBeside ? height / 2 : 0) < text.y;
}

/**
 * Puts pictures among the text. Text keeps its reading order, which in columns is not that of its heights. Scans go
 * below their page's text: above it, they would be taken for pictures of the page before.
 */
export function placePictures<T extends TextLine>(
  passages: T[],
  images: PlacedImage[],
  lines: TextLine[],
  scanned: boolean,
): (T | PlacedImage)[] {
  const columnOf = columnsOf(lines, images);
  const columnOfPicture = ({ page, x, width }: PlacedImage) =>
    scanned ? Number.MAX_VALUE : columnOf(page, x + width / 2);
  const pictures = images
    .map((image) => ({ image, page: image.page, column: columnOfPicture(image) }))
    .sort((a, b) => a.page - b.page || a.column - b.column || a.image.y - b.image.y);
  const items: (T | PlacedImage)[] = [];
  let next = 0;
  let [page, column] = [0, 0];
  for (const passage of passages) {
    // A footer still ends the last column.
    column = Math.max(passage.page === page ? column : 0, columnOf(passage.page, passage.x));
    page = passage.page;
    for (; next < pictures.length; next += 1) {
      const picture = pictures[next]!;
      const order = picture.page - page || picture.column - column;
      if (order > 0 || (order === 0 && !isAbove(picture.image, passage))) break;
      items.push(picture.image);
    }
    items.push(passage);
  }
  return [...items, ...pictures.slice(next).map(({ image }) => image)];
}
