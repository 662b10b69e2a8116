// Rebuilds headings and paragraphs from the positioned text of a PDF.
import type { Rect } from '../../geometry';
import { covers } from '../../rects';
import type { DocumentBlock } from '../document';
import { BARE_LABEL, NOTE_RE, NUM_HEADING, paragraph, STEP_START } from '../text';
import { signAt } from '../word/symbols';
import { bodySize, isOver, type TextLine, type TextRun, toLines } from './lines';
import { type PlacedImage, placePictures } from './placePictures';
import { inReadingOrder } from './readingOrder';
import { withoutRunningLines } from './runningLines';

interface Passage extends TextLine {
  lastY: number;
  heading: number | null;
  bullet: boolean;
}

/** Around a line's end: after a hyphen, or within Chinese and Japanese. */
const NO_BLANK = /^-|^[\u3000-\u30ff\u3400-\u9fff\uff00-\uff60]{2}$/;
/** Those of symbol fonts have places of their own. */
const BULLET = /^\s*[•◦▪▫●○■□‣⁃–\uf021-\uf0ff-]\s+/;

/** So have the arrows that Word makes of "-->". */
function withArrows(text: string): string {
  return text.replace(/[\uf0df\uf0e0\uf0e7\uf0e8\uf0f3]/g, (sign) => signAt('Wingdings', sign.charCodeAt(0)));
}

/** "a. Open it", but not "a. m." */
const LETTERED = /^\s*([a-z]|[ivx]+)[.)]\s+(?!\p{L}\.)/u;
const ROMAN = ['i', 'ii', 'iii', 'iv', 'v', 'vi', 'vii', 'viii', 'ix', 'x'];

/** Tells the items of lettered lists. Most letters are that only after the letter before them: "p. 3" is none. */
function letteredItems(): (line: TextLine) => boolean {
  const labels = new Set(['a', 'i']);
  return ({ text }) => {
    const label = LETTERED.exec(text)?.[1];
    if (!label || !labels.has(label)) return false;
    labels.add(String.fromCharCode(label.charCodeAt(0) + 1));
    labels.add(ROMAN[ROMAN.indexOf(label) + 1] ?? '');
    return true;
  };
}

/**
 * Tells the bullet items that are no titles. Where all items of a list stand out, they are its steps, unless the list
 * belongs to a numbered one. A list ends at a line that begins further left.
 */
function listItems(lines: TextLine[], smallest: number, isHeading: (line: TextLine) => boolean) {
  const levels = new Map<TextLine, string>();
  const plain = new Set<string | undefined>();
  let list = 0;
  let indent = 0;
  let inStep = false;
  for (const line of lines) {
    const { bold, size, text, x } = line;
    if (BULLET.test(text)) {
      const level = `${list} ${Math.round(x)}`;
      levels.set(line, level);
      if (inStep || (!bold && size < smallest)) plain.add(level);
      indent = x;
    } else {
      if (x < indent - 1) list += 1;
      if (STEP_START.test(text)) inStep = true;
      else if (isHeading(line)) inStep = NUM_HEADING.test(text);
    }
  }
  return (line: TextLine) => plain.has(levels.get(line));
}

function headingLevels(lines: TextLine[], smallest: number): (line: TextLine) => number | null {
  const isBig = ({ size, text }: TextLine) => size >= smallest && text.length <= 120;
  const sizes = [...new Set(lines.filter(isBig).map(({ size }) => Math.round(size)))].sort((a, b) => b - a);
  const levelOf = (line: TextLine) => {
    if (isBig(line)) return Math.min(3, sizes.indexOf(Math.round(line.size)) + 1);
    const { bold, text } = line;
    const isText = /[.:,;]$/.test(text) || STEP_START.test(text) || BARE_LABEL.test(text);
    return bold && text.length <= 70 && !isText ? sizes.length + 1 : null;
  };
  const isItem = listItems(lines, smallest, (line) => levelOf(line) !== null);
  return (line) => (isItem(line) ? null : levelOf(line));
}

function continues(open: Passage, { page, y, size, text }: TextLine): boolean {
  const adjoins = open.page === page && y - open.lastY < 1.9 * size && Math.abs(size - open.size) < 1;
  const startsBlock = BULLET.test(text) || STEP_START.test(text) || NOTE_RE.test(text);
  return open.heading === null && adjoins && !startsBlock && !BARE_LABEL.test(open.text);
}

/** A heading that is too long for one line. Bold lines of the text's size are as close, but may be apart. */
function wraps(open: Passage, { page, y, size, text }: TextLine, smallest: number): boolean {
  const adjoins = open.page === page && y > open.lastY && y - open.lastY < 1.5 * size;
  const isSame = Math.abs(size - open.size) < 1 && size >= smallest;
  const startsBlock = BULLET.test(text) || /^(?:step\s*)?\d/i.test(text);
  return open.heading !== null && adjoins && isSame && !startsBlock;
}

/** Whether a column ends with a picture that the text before it does not go on behind. */
function endsWithPicture(open: Passage, { y }: TextLine, images: PlacedImage[]): boolean {
  const isBelow = (image: PlacedImage) => image.page === open.page && image.y > open.lastY;
  return y < open.lastY && images.some((image) => isBelow(image) && isOver(image, open));
}

function toPassages(lines: TextLine[], body: number, images: PlacedImage[]): Passage[] {
  const smallest = 1.15 * body;
  const levelOf = headingLevels(lines, smallest);
  const isLettered = letteredItems();
  const passages: Passage[] = [];
  for (const line of lines) {
    const startsItem = isLettered(line);
    const heading = levelOf(line);
    const open = passages.at(-1);
    const goesOn =
      open && !startsItem && (heading === null ? continues(open, line) : wraps(open, line, smallest));
    if (goesOn && !endsWithPicture(open, line, images)) {
      open.text += NO_BLANK.test(`${open.text.at(-1)}${line.text[0]}`) ? line.text : ` ${line.text}`;
      open.lastY = line.y;
    } else passages.push({ ...line, lastY: line.y, heading, bullet: BULLET.test(line.text) });
  }
  return passages;
}

const isOn = (image: PlacedImage, { page, x, y, width, size }: TextLine) =>
  image.page === page && covers<Rect>(image, { x, y, width, height: size });

/** Whether every page is a scan, with its text on its only picture. A single page like that may be a cover. */
function isScanned(lines: TextLine[], images: PlacedImage[]): boolean {
  return lines.every((line) => {
    const [scan, other] = images.filter(({ page }) => page === line.page);
    return scan && !other && isOn(scan, line);
  });
}

/**
 * A number on a screenshot marks a place there, and the picture shows it. With text on it too, the picture is a scan or
 * a background, where a number may be anything.
 */
function withoutMarkers(lines: TextLine[], images: PlacedImage[]): TextLine[] {
  const isNumber = ({ text }: TextLine) => /^\d{1,2}$/.test(text);
  const texts = lines.filter((line) => !isNumber(line));
  const screenshots = images.filter((image) => !texts.some((line) => isOn(image, line)));
  return lines.filter((line) => !isNumber(line) || !screenshots.some((image) => isOn(image, line)));
}

function toBlock(item: Passage | PlacedImage, caption: boolean): DocumentBlock {
  if ('image' in item) return { kind: 'image', image: item.image };
  const text = withArrows(item.text.replace(BULLET, ''));
  if (item.heading !== null) return { kind: 'heading', level: item.heading, text };
  return {
    kind: 'para',
    text,
    html: paragraph(text),
    ...(item.bullet && { list: { ordered: false, level: 0 } }),
    ...(caption && { caption }),
  };
}

export function layoutBlocks(runs: TextRun[], images: PlacedImage[]): DocumentBlock[] {
  const lines = withoutMarkers(inReadingOrder(withoutRunningLines(toLines(runs))), images);
  const body = bodySize(lines);
  const scanned = isScanned(lines, images);
  const items = placePictures(toPassages(lines, body, images), images, lines, scanned);
  return items.map((item, at) => {
    const before = items[at - 1];
    const isSmall = 'size' in item && item.size <= body - 1;
    // On a scan, OCR has only guessed the sizes.
    return toBlock(item, isSmall && !scanned && !!before && 'image' in before);
  });
}
