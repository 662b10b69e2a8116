import { type DocumentBlock, DocumentError, type ImportedDocument } from '../document';
import { child, descendants, isElement, parseXml, textOf, type XmlElement } from '../xml';
import { readNumbering, readStyles, valueAt } from './definitions';
import { isIcon, Pictures } from './pictures';
import { isHidden, readRun } from './run';
import { tableBlocks } from './tableBlocks';
import { unpackDocx, XML_PARTS } from './unpack';

const AROUND_BLOCKS = new Set(['w:sdt', 'w:sdtContent', 'w:body']);
const AROUND_RUNS = new Set([
  'w:hyperlink',
  'w:smartTag',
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
  const files = await unpackDocx(bytes);
  const part = (path: string) => parseXml(new TextDecoder().decode(files.get(path)));
  const styles = readStyles(part(XML_PARTS.styles));
  const isOrdered = readNumbering(part(XML_PARTS.numbering));
  const pictures = new Pictures(files, part(XML_PARTS.relationships));

  const styleOf = (paragraph: XmlElement) => styles.get(valueAt(paragraph, 'w:pPr', 'w:pStyle'));

  function textBlock(paragraph: XmlElement, runs: XmlElement[]): DocumentBlock[] {
    const pieces = runs.map(readRun);
    const text = pieces.map((piece) => piece.text).join('');
    if (!text.trim()) return [];
    const properties = child(paragraph, 'w:pPr');
    const style = styleOf(paragraph);
    if (style?.contents) return [];
    if (typeof style?.heading === 'number')
      return [{ kind: 'heading', level: style.heading, text: text.trim() }];
    const html = pieces.map((piece) => piece.html).join('');
    const caption = style?.caption && { caption: true };
    const block = { kind: 'para', text, html: `<p>${html.trim()}</p>`, ...caption } as const;
    const numId = valueAt(properties, 'w:numPr', 'w:numId') ?? style?.numId;
    if (!numId || numId === '0') return [block];
    const level = Number(valueAt(properties, 'w:numPr', 'w:ilvl') ?? style?.listLevel) || 0;
    return [{ ...block, list: { ordered: isOrdered(numId, level), level } }];
  }

  /** A picture with a caption may stand in a text box together with it. */
  function drawnBy(run: XmlElement): DocumentBlock[] {
    const images = pictures.inside(run);
    const [box] = images.length > 0 ? descendants(run, 'w:txbxContent') : [];
    if (box && pictures.inside(box).length === images.length) return blocksIn(box);
    return images.map((image) => ({ kind: 'image', image }));
  }

  function blocksIn(container: XmlElement): DocumentBlock[] {
    return collect(container, ['w:p', 'w:tbl'], AROUND_BLOCKS).flatMap((block) => {
      if (block.name === 'w:tbl') return tableBlocks(cellsOf(block).map((row) => row.map(blocksIn)));
      const style = styleOf(block);
      const runs = collect(block, ['w:r'], AROUND_RUNS).filter((run) => !isHidden(run, styles, style));
      const text = textBlock(block, runs);
      const illustrated = text.length > 0 ? runs.filter((run) => !isIcon(run)) : runs;
      return [...text, ...illustrated.flatMap(drawnBy)];
    });
  }

  const [body] = descendants(part(XML_PARTS.document), 'w:body');
  const blocks = body ? blocksIn(body) : [];
  const [title] = descendants(part(XML_PARTS.core), 'dc:title');
  return { title: title ? textOf(title).trim() : '', blocks, images: pictures.images };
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
