import { textDirection } from '../../direction';
import type { PictureFile } from '../../picture';
import type { Figure, Shape, Slide, SlideParagraph, SlidePicture, SlideRun, TextBox } from '../slide';
import { EMU_PT, escapeXml, fill, geometry, placeholder, root, shapeTree } from './xml';

/** Both functions return the id of a new relationship of the slide. */
interface SlideContext {
  font: string;
  embed(file: PictureFile): string;
  link(address: string): string;
}

export function slideXml({ background, shapes }: Slide, context: SlideContext): string {
  const back = background ? `<p:bg><p:bgPr>${fill(background)}<a:effectLst/></p:bgPr></p:bg>` : '';
  const tree = shapeTree(shapes.map((shape, at) => shapeXml(shape, at + 2, context)).join(''));
  return root('sld', `<p:cSld>${back}${tree}</p:cSld>`);
}

function shapeXml(shape: Shape, id: number, context: SlideContext): string {
  if (shape.kind === 'picture') return pictureXml(shape, id, context);
  if (shape.kind !== 'text') return figureXml(shape, id);
  const body = textBody(shape, context);
  if (shape.title) return placeholder(id, 'Title', geometry(shape.box), body);
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Text ${id}"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr>` +
    `<p:spPr>${geometry(shape.box)}<a:noFill/></p:spPr>${body}</p:sp>`
  );
}

function figureXml({ kind, box, fill: color, line }: Figure, id: number): string {
  const outline = `<a:ln w="${(line?.width ?? 0) * EMU_PT}">${fill(line?.color)}</a:ln>`;
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Shape ${id}"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr>` +
    `<p:spPr>${geometry(box, kind)}${fill(color)}${outline}</p:spPr></p:sp>`
  );
}

function pictureXml({ box, file, alt }: SlidePicture, id: number, { embed }: SlideContext): string {
  return (
    `<p:pic><p:nvPicPr><p:cNvPr id="${id}" name="Picture ${id}" descr="${escapeXml(alt)}"/>` +
    '<p:cNvPicPr><a:picLocks noChangeAspect="1"/></p:cNvPicPr><p:nvPr/></p:nvPicPr>' +
    `<p:blipFill><a:blip r:embed="${embed(file)}"/><a:stretch><a:fillRect/></a:stretch></p:blipFill>` +
    `<p:spPr>${geometry(box)}</p:spPr></p:pic>`
  );
}

const ANCHORS = { top: 't', middle: 'ctr', bottom: 'b' };

function textBody({ paragraphs, centered, anchor, shrink, margin }: TextBox, context: SlideContext): string {
  const insets = margin === undefined ? [] : [...'ltrb'].map((side) => ` ${side}Ins="${margin * EMU_PT}"`);
  return (
    `<p:txBody><a:bodyPr wrap="square" anchor="${ANCHORS[anchor ?? 'middle']}"${insets.join('')}>` +
    `${shrink ? '<a:normAutofit/>' : '<a:noAutofit/>'}</a:bodyPr>` +
    `${paragraphs.map((paragraph) => paragraphXml(paragraph, centered ? 'ctr' : 'l', context)).join('')}</p:txBody>`
  );
}

const LIST_INDENT = 27 * EMU_PT;

/** PowerPoint knows nine levels. */
const DEEPEST_LEVEL = 8;

function paragraphXml(
  { runs, list, spaceAfter, directedBy }: SlideParagraph,
  align: string,
  context: SlideContext,
): string {
  const level = Math.min(list?.level ?? 0, DEEPEST_LEVEL);
  const indent = list ? ` lvl="${level}" marL="${(level + 1) * LIST_INDENT}" indent="${-LIST_INDENT}"` : '';
  const space = spaceAfter ? `<a:spcAft><a:spcPts val="${spaceAfter * 100}"/></a:spcAft>` : '';
  const bullet = list?.ordered ? '<a:buAutoNum type="arabicPeriod"/>' : '<a:buChar char="•"/>';
  const rightToLeft = textDirection(directedBy ?? runs.map(({ text }) => text).join('')) === 'rtl';
  const side = rightToLeft && align === 'l' ? 'r' : align;
  const properties = `<a:pPr rtl="${Number(rightToLeft)}" algn="${side}"${indent}>${space}${list ? bullet : ''}</a:pPr>`;
  return `<a:p>${properties}${runs.map((run) => runXml(run, context)).join('')}</a:p>`;
}

function runXml(
  { text, size, color, bold, italic, strike, font, link }: SlideRun,
  context: SlideContext,
): string {
  const marks = [bold && ' b="1"', italic && ' i="1"', link && ' u="sng"', strike && ' strike="sngStrike"'];
  const face = `typeface="${escapeXml(font ?? context.font)}"`;
  const look =
    `<a:rPr sz="${size * 100}"${marks.filter(Boolean).join('')}>${fill(color)}` +
    `<a:latin ${face}/><a:ea ${face}/><a:cs ${face}/>` +
    `${link ? `<a:hlinkClick r:id="${context.link(link)}"/>` : ''}</a:rPr>`;
  return text
    .split(/\r?\n/)
    .map((line) => line && `<a:r>${look}<a:t>${escapeXml(line)}</a:t></a:r>`)
    .join(`<a:br>${look}</a:br>`);
}
