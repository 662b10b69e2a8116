import { type DocumentBlock, DocumentError, type ImportedDocument, type ParagraphBlock } from '../document';
import { child, descendants, isElement, textOf, type XmlElement } from '../xml';
import { readCovers } from './covers';
import { readNumbering, readStyles, valueAt } from './definitions';
import { leftOutOf } from './leftOut';
import { isIcon, isInFront, Pictures } from './pictures';
import { isHidden, readRun, withoutFieldCodes } from './run';
import { type TableRow, tableBlocks } from './tableBlocks';
import { notWord, unpackDocx } from './unpack';

const AROUND_BLOCKS = new Set(['w:sdt', 'w:sdtContent', 'w:customXml', 'w:body']);
const AROUND_RUNS = new Set([
  'w:hyperlink',
  'w:smartTag',
  'w:customXml',
  // Text with a direction of its own.
  'w:bdo',
  'w:dir',
  'w:ins',
  'w:moveTo',
  'w:sdtContent',
  'w:sdt',
  'w:fldSimple',
]);

/** The elements of some names that are reached through `wrappers` only. */
function collect(parent: XmlElement, names: string[], wrappers: Set<string>, found: XmlElement[] = []) {
  for (const node of parent.children) {
    if (!isElement(node)) continue;
    if (names.includes(node.name)) found.push(node);
    else if (wrappers.has(node.name)) collect(node, names, wrappers, found);
  }
  return found;
}

const cellsOf = (table: XmlElement) =>
  collect(table, ['w:tr'], AROUND_BLOCKS).map((row) => collect(row, ['w:tc'], AROUND_BLOCKS));

async function parseDocx(bytes: Uint8Array): Promise<ImportedDocument> {
  const { document, core, targets, files, ...definitions } = await unpackDocx(bytes);
  const [body] = descendants(document, 'w:body');
  if (!body) throw notWord();
  const styles = readStyles(definitions.styles);
  const isOrdered = readNumbering(definitions.numbering);
  const covers = readCovers(body);
  const pictures = new Pictures(files, targets, covers.over);

  const styleOf = (paragraph: XmlElement) => styles.get(valueAt(paragraph, 'w:pPr', 'w:pStyle'));

  function listOf(paragraph: XmlElement): ParagraphBlock['list'] {
    const numbering = child(child(paragraph, 'w:pPr'), 'w:numPr');
    const style = styleOf(paragraph);
    const numId = valueAt(numbering, 'w:numId') ?? style?.numId;
    if (!numId || numId === '0') return undefined;
    const level = Number(valueAt(numbering, 'w:ilvl') ?? style?.listLevel) || 0;
    return { ordered: isOrdered(numId, level), level };
  }

  function textBlock(paragraph: XmlElement, runs: XmlElement[], cell?: XmlElement): DocumentBlock[] {
    const style = styleOf(paragraph);
    const around = [child(paragraph, 'w:pPr'), ...(style?.formats ?? []), cell];
    const pieces = runs.map((run) => readRun(run, styles, around));
    const text = pieces.map((piece) => piece.text).join('');
    if (!text.trim()) return [];
    if (style?.contents) return [];
    if (typeof style?.heading === 'number')
      return [{ kind: 'heading', level: style.heading, text: text.trim() }];
    const html = pieces.map((piece) => piece.html).join('');
    const caption = style?.caption && { caption: true };
    const list = listOf(paragraph);
    return [{ kind: 'para', text, html: `<p>${html.trim()}</p>`, ...caption, ...(list && { list }) }];
  }

  /** A picture with a caption may stand in a text box together with it. */
  function drawnBy(run: XmlElement): DocumentBlock[] {
    const images = pictures.inside(run);
    const [box] = images.length > 0 ? descendants(run, 'w:txbxContent') : [];
    if (box && pictures.inside(box).length === images.length) return blocksIn(box);
    return images.map((image) => ({ kind: 'image', image }));
  }

  function tableRow(row: XmlElement[]): TableRow {
    const [first = [], ...others] = row.map(blocksIn);
    const paragraphs = row.slice(0, 1).flatMap((cell) => descendants(cell, 'w:p'));
    const isNumbered = first.length === 0 && paragraphs.length === 1 && !!listOf(paragraphs[0]!)?.ordered;
    return { cells: [first, ...others], isNumbered };
  }

  function blocksIn(container: XmlElement): DocumentBlock[] {
    return collect(container, ['w:p', 'w:tbl'], AROUND_BLOCKS).flatMap((block) => {
      if (block.name === 'w:tbl') return tableBlocks(cellsOf(block).map(tableRow));
      const style = styleOf(block);
      const runs = withoutFieldCodes(collect(block, ['w:r'], AROUND_RUNS)).filter(
        (run) => !isHidden(run, styles, style),
      );
      const text = textBlock(block, runs, child(container, 'w:tcPr'));
      const illustrated = text.length > 0 ? runs.filter((run) => !isIcon(run)) : runs;
      const isAbove = (run: XmlElement) => Number(descendants(run, 'wp:anchor').some(isInFront));
      // A step shows the picture that others lie on.
      return [...text, ...illustrated.toSorted((a, b) => isAbove(a) - isAbove(b)).flatMap(drawnBy)];
    });
  }

  const blocks = blocksIn(body);
  const [title] = descendants(core, 'dc:title');
  const leftOut = leftOutOf(body, covers, targets, pictures);
  return {
    title: title ? textOf(title).trim() : '',
    blocks,
    images: pictures.images,
    ...(leftOut && { leftOut }),
  };
}

/** Fails only with a `DocumentError`. */
export async function readDocx(bytes: Uint8Array): Promise<ImportedDocument> {
  try {
    return await parseDocx(bytes);
  } catch (cause) {
    if (cause instanceof DocumentError) throw cause;
    throw new DocumentError('This Word document couldn’t be read. It may be damaged or too complex.', {
      cause,
    });
  }
}
