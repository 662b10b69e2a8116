import type { TextRun } from '@shared/docimport/pdf/lines';
import type { PagePicture } from '@shared/docimport/pdf/pictures';
import type { Rect } from '@shared/geometry';
import { covers, growRect, intersect, unionRects } from '@shared/rects';
import { OPS, type PDFPageProxy } from 'pdfjs-dist';
import { beginsTag, countLetters, type Layers, type Operators, readTags, type Tags } from './pdfTags';
import { pixelsOf } from './pictures';

const BOLD = /bold|black|heavy/i;
const PAINTS = [OPS.paintImageXObject, OPS.paintInlineImageXObject, OPS.paintImageXObjectRepeat];

/** Fonts are sent with the operator list, and have their names only once they are loaded. */
function fontsLoaded(page: PDFPageProxy, { fnArray, argsArray }: Operators): Promise<unknown> {
  const ids = new Set<string>(fnArray.flatMap((fn, at) => (fn === OPS.setFont ? [argsArray[at][0]] : [])));
  return Promise.all([...ids].map((id) => new Promise((resolve) => page.commonObjs.get(id, resolve))));
}

const fontName = ({ commonObjs }: PDFPageProxy, id: string): string =>
  (commonObjs.has(id) && commonObjs.get(id)?.name) || id;

async function textRuns(page: PDFPageProxy, tags: Tags): Promise<TextRun[]> {
  const viewport = page.getViewport({ scale: 1 });
  const { items, styles } = await page.getTextContent({ includeMarkedContent: true });
  let marks = 0;
  let letters = 0;
  return items.flatMap((item) => {
    if (!('str' in item)) {
      // Letters outside the page were not among the items.
      letters = tags.marks[marks++]?.letters ?? letters;
      return [];
    }
    const { str: text, width, fontName: font } = item;
    const start = letters;
    letters += countLetters(text);
    if (!text || tags.hiddenLetters[start]) return [];
    const bullet = letters > start && tags.bullets.has(start);
    const [, , c, d, e, f] = item.transform;
    const size = Math.hypot(c, d) || item.height;
    const [x, baseline] = viewport.convertToViewportPoint(e, f);
    const bold = BOLD.test(`${fontName(page, font)} ${styles[font]?.fontFamily}`);
    return { page: page.pageNumber, x, y: baseline - size, width, size, text, bold, bullet };
  });
}

/** What the operators of a page change, save and restore. */
interface State {
  matrix: DOMMatrix;
  /** Where the clipping path lets something show. */
  visible: Rect;
}

const NOWHERE: Rect = { x: 0, y: 0, width: 0, height: 0 };

interface PdfImage {
  bitmap?: ImageBitmap;
  data?: Uint8Array<ArrayBuffer>;
}

/** Tells a logo that recurs from different screenshots in one place. Null when the picture cannot be decoded. */
async function digestOf(page: PDFPageProxy, image: string | PdfImage): Promise<string | null> {
  const objects = typeof image === 'string' && image.startsWith('g_') ? page.commonObjs : page.objs;
  const loaded =
    typeof image === 'string'
      ? await new Promise<PdfImage | null>((resolve) => objects.get(image, resolve))
      : image;
  const pixels = loaded?.bitmap ? pixelsOf(loaded.bitmap) : loaded?.data;
  return pixels ? new Uint8Array(await crypto.subtle.digest('SHA-256', pixels)).join() : null;
}

/** Where a box with the given left, bottom, right and top ends up on the page. */
function placeOf([left, bottom, right, top]: Iterable<number>, matrix: DOMMatrix): Rect {
  const corners = [left, right].flatMap((x) => [bottom, top].map((y) => matrix.transformPoint({ x, y })));
  return unionRects(corners.map(({ x, y }) => ({ x, y, width: 0, height: 0 })))!;
}

/** Each with the part that its page shows of it: cropping in Word leaves the whole picture in the PDF. */
function paintedPictures(
  page: PDFPageProxy,
  { fnArray, argsArray }: Operators,
  { isHidden }: Tags,
): Promise<PagePicture[]> {
  const pictures: Promise<PagePicture>[] = [];
  const { transform, width, height } = page.getViewport({ scale: 1 });
  const saved: State[] = [];
  let state: State = { matrix: new DOMMatrix(transform), visible: { x: 0, y: 0, width, height } };
  let clips = false;
  /** The width in pixels of the picture that was just painted; 0 once text or another tagged element begins. */
  let lastWidth = 0;
  const concat = (values: Iterable<number> | null) => {
    if (values) state = { ...state, matrix: state.matrix.multiply(new DOMMatrix([...values])) };
  };
  const clip = (box: Iterable<number> | null) => {
    const { matrix, visible } = state;
    if (box) state = { matrix, visible: intersect(visible, placeOf(box, matrix)) ?? NOWHERE };
  };
  fnArray.forEach((fn, at) => {
    const args = argsArray[at];
    if (fn === OPS.save || fn === OPS.paintFormXObjectBegin) saved.push(state);
    if (fn === OPS.restore || fn === OPS.paintFormXObjectEnd) state = saved.pop() ?? state;
    if (fn === OPS.transform) concat(args);
    if (fn === OPS.paintFormXObjectBegin) {
      concat(args[0]);
      clip(args[1]);
    }
    // The path that clips comes next, with its box.
    if (fn === OPS.constructPath && clips) clip(args[2]);
    if (fn === OPS.constructPath) clips = false;
    if (fn === OPS.clip || fn === OPS.eoClip) clips = true;
    // A layer, which PDF.js calls "OC", is no element.
    if (fn === OPS.showText || (beginsTag(fn) && args?.[0] !== 'OC')) lastWidth = 0;
    if (!PAINTS.includes(fn) || isHidden[at]) return;
    const whole = placeOf([0, 0, 1, 1], state.matrix);
    // Many a path only follows the picture's edge, but not to the last digit.
    const place = covers(growRect(state.visible, 1), whole) ? whole : intersect(state.visible, whole);
    if (!place) return;
    const pixels: number = args[0].width ?? args[1];
    const picture = { page: page.pageNumber, ...place, follows: pixels === lastWidth };
    pictures.push(digestOf(page, args[0]).then((digest) => ({ ...picture, digest })));
    lastWidth = pixels;
  });
  return Promise.all(pictures);
}

/** The addresses on a page that lead out of its document, as they were written. */
async function linksOf(page: PDFPageProxy): Promise<string[]> {
  const annotations: { unsafeUrl?: string }[] = await page.getAnnotations();
  return annotations.flatMap(({ unsafeUrl }) => unsafeUrl ?? []);
}

/** A page's text, and where it paints pictures, without the layers that are switched off. */
export async function readPage(
  page: PDFPageProxy,
  layers: Layers,
): Promise<{ runs: TextRun[]; pictures: PagePicture[]; links: string[] }> {
  const operators = await page.getOperatorList();
  await fontsLoaded(page, operators);
  const tags = readTags(operators, layers);
  return {
    runs: await textRuns(page, tags),
    pictures: await paintedPictures(page, operators, tags),
    links: await linksOf(page),
  };
}
