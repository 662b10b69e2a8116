import type { TextRun } from '@shared/docimport/pdf/lines';
import type { PagePicture } from '@shared/docimport/pdf/pictures';
import { OPS, type PDFPageProxy } from 'pdfjs-dist';
import { pixelsOf } from './pictures';

type Operators = Awaited<ReturnType<PDFPageProxy['getOperatorList']>>;

const BOLD = /bold|black|heavy/i;
const PAINTS = [OPS.paintImageXObject, OPS.paintInlineImageXObject, OPS.paintImageXObjectRepeat];
const UNIT_SQUARE = [
  { x: 0, y: 0 },
  { x: 1, y: 0 },
  { x: 0, y: 1 },
  { x: 1, y: 1 },
];

/** Fonts are sent with the operator list, and have their names only once they are loaded. */
function fontsLoaded(page: PDFPageProxy, { fnArray, argsArray }: Operators): Promise<unknown> {
  const ids = new Set<string>(fnArray.flatMap((fn, at) => (fn === OPS.setFont ? [argsArray[at][0]] : [])));
  return Promise.all([...ids].map((id) => new Promise((resolve) => page.commonObjs.get(id, resolve))));
}

const fontName = ({ commonObjs }: PDFPageProxy, id: string): string =>
  (commonObjs.has(id) && commonObjs.get(id)?.name) || id;

async function textRuns(page: PDFPageProxy): Promise<TextRun[]> {
  const viewport = page.getViewport({ scale: 1 });
  const { items, styles } = await page.getTextContent();
  return items.flatMap((item) => {
    if (!('str' in item) || !item.str) return [];
    const [, , c, d, e, f] = item.transform;
    const size = Math.hypot(c, d) || item.height;
    const [x, baseline] = viewport.convertToViewportPoint(e, f);
    const bold = BOLD.test(`${fontName(page, item.fontName)} ${styles[item.fontName]?.fontFamily}`);
    return { page: page.pageNumber, x, y: baseline - size, width: item.width, size, text: item.str, bold };
  });
}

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

function paintedPictures(page: PDFPageProxy, { fnArray, argsArray }: Operators): Promise<PagePicture[]> {
  const pictures: Promise<PagePicture>[] = [];
  const saved: DOMMatrix[] = [];
  let matrix = new DOMMatrix(page.getViewport({ scale: 1 }).transform);
  const concat = (values: Iterable<number> | null) => {
    if (values) matrix = matrix.multiply(new DOMMatrix([...values]));
  };
  fnArray.forEach((fn, at) => {
    if (fn === OPS.save || fn === OPS.paintFormXObjectBegin) saved.push(matrix);
    if (fn === OPS.restore || fn === OPS.paintFormXObjectEnd) matrix = saved.pop() ?? matrix;
    if (fn === OPS.transform) concat(argsArray[at]);
    if (fn === OPS.paintFormXObjectBegin) concat(argsArray[at][0]);
    if (!PAINTS.includes(fn)) return;
    const corners = UNIT_SQUARE.map((corner) => matrix.transformPoint(corner));
    const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)];
    const [x, y] = [Math.min(...xs), Math.min(...ys)];
    const place = { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y };
    pictures.push(
      digestOf(page, argsArray[at][0]).then((digest) => ({ page: page.pageNumber, ...place, digest })),
    );
  });
  return Promise.all(pictures);
}

/** A page's text, and where it paints pictures. */
export async function readPage(page: PDFPageProxy): Promise<{ runs: TextRun[]; pictures: PagePicture[] }> {
  const operators = await page.getOperatorList();
  await fontsLoaded(page, operators);
  return { runs: await textRuns(page), pictures: await paintedPictures(page, operators) };
}
