import { ImageRun, type IParagraphOptions, Paragraph, TableCell, TableRow } from 'docx';
import type { Size } from '../../geometry';
import type { ExportStep } from '../document';
import { isHeading } from '../headings';
import type { Picture } from '../picture';
import { htmlToBlocks } from '../richtext';
import { stepParts } from '../stepParts';
import { stepTitle } from '../stepTexts';
import { blockParagraphs } from './blockParagraphs';
import { callout, choices } from './callouts';
import type { Block, WordContext } from './context';
import { hex } from './looks';
import { isRightToLeft } from './runs';
import { stepHeading } from './stepHeading';
import { stepWidths } from './stepWidths';
import { fixedTable, gap, LINE } from './tables';
import { fitsBesidePicture, partsFromText, tallestPicture } from './tallestPicture';
import { fit, PX_MM, tw } from './units';

/** Twips by which a callout's bar stands left of its indent. */
const BAR_ROOM = 60;

/** Twips above and below a picture. */
const SHOT_GAP = 120;

/** With `keepNext`, all of them stay on the page of what follows. */
const paragraphs = (parts: IParagraphOptions[][], keepNext = false) =>
  parts.flat().map((options) => new Paragraph(keepNext ? { ...options, keepNext } : options));

/** Keeps the end of each part on the page where the next one begins. */
function joinParts(parts: IParagraphOptions[][]): void {
  const shown = parts.filter((part) => part.length > 0);
  for (const part of shown.slice(0, -1)) part.push({ ...part.pop()!, keepNext: true });
}

/** No item or two of a list alone on a page. */
function joinListEnds(part: IParagraphOptions[]): IParagraphOptions[] {
  const isItem = (at: number) => part[at]?.numbering !== undefined;
  return part.map((options, at) => {
    const inside = [-2, -1, 2, 3].every((near) => isItem(at + near));
    return isItem(at) && isItem(at + 1) && !inside ? { ...options, keepNext: true } : options;
  });
}

/** Of the step at this place in the document. */
export function stepParagraphs(context: WordContext, at: number, breakBefore: boolean): Block[] {
  const { steps } = context.doc;
  const step = steps[at]!;
  const heading = isHeading(steps, at);
  const { layout, flow, spacing } = context.template.body;
  const { indent, textColumn, pictureColumn, widestPicture } = stepWidths(context, step);
  const keep = flow !== 'flow';
  const picture = step.image && context.image(step.image);
  const beside = layout !== 'below' && picture !== null;
  // A table is indented as a whole.
  const inner = beside ? 0 : indent;
  // A table cell clips a bar that stands out of it.
  const boxIndent = (left: number) => (beside ? Math.max(left, BAR_ROOM) : left);

  const most = { width: widestPicture, height: tallestPicture(context, at) };
  const shot = picture && pictureParagraph(context, step, picture, most, inner);

  const [above, beforePicture, atPicture] = stepParts<IParagraphOptions[]>(step, {
    callout: (block) =>
      callout(context, block, boxIndent(block.position === 'before-title' ? indent : inner)),
    heading: () => [stepHeading(context, step, indent)],
    text: () => {
      const blocks = blockParagraphs(context, htmlToBlocks(step.html), inner);
      return keep ? joinListEnds(blocks) : blocks;
    },
    picture: () => (shot ? [shot] : []),
    choices: () => choices(context, step, boxIndent(inner)),
  });
  // With a picture, all of it stays on one page.
  if (keep && !picture) joinParts([...beforePicture, ...atPicture]);
  // The break goes before the callouts above the title, or they would stay behind with the previous step.
  const head = above
    .flat()
    .map(
      (options, place) =>
        new Paragraph({ ...options, keepNext: true, pageBreakBefore: breakBefore && place === 0 }),
    );
  const text = paragraphs(beforePicture, heading || (keep && picture !== null));
  // The picture too stays with the callouts and choices below it.
  const below = atPicture.flat();
  const last = below.splice(-1);
  const pictured = paragraphs([below], keep && picture !== null);
  if (!beside) {
    const after = tw(spacing * 0.4);
    // Below a picture that fills the page, a gap would begin the next one.
    const end =
      shot && last[0] === shot
        ? [new Paragraph({ ...shot, spacing: { before: SHOT_GAP, after: SHOT_GAP + LINE + after } })]
        : [...paragraphs([last]), gap(after, heading && !partsFromText(context, at + 1))];
    return [...head, ...text, ...pictured, ...end];
  }

  const inOrder = <Item>(pair: Item[]) => (layout === 'right' ? pair : pair.toReversed());
  const cells = inOrder([
    new TableCell({
      margins: { right: 200 },
      children: text.length > 0 ? text : [new Paragraph({})],
    }),
    new TableCell({ verticalAlign: 'top', children: [...pictured, ...paragraphs([last])] }),
  ]);
  const table = fixedTable(inOrder([textColumn, pictureColumn]), {
    indent: { size: indent, type: 'dxa' },
    visuallyRightToLeft: isRightToLeft(stepTitle(step)) ?? false,
    // What does not fit on a page would be cut off.
    rows: [new TableRow({ cantSplit: keep && fitsBesidePicture(context, at), children: cells })],
  });
  return [...head, table, gap(tw(spacing * 0.5))];
}

/** `most` is in millimetres. */
function pictureParagraph(
  { template, media }: WordContext,
  { title, number, alt }: ExportStep,
  picture: Picture,
  most: Size,
  indent: number,
): IParagraphOptions {
  const { screenshot } = template.body;
  const value = hex(screenshot.borderColor, 'E2E8F0');
  const image = new ImageRun({
    ...media.add(picture),
    transformation: fit(picture.width, picture.height, most.width * PX_MM, most.height * PX_MM),
    altText: { name: title || `Step ${number}`, description: alt, title },
    outline: screenshot.border ? { type: 'solidFill', solidFillType: 'rgb', value, width: 9525 } : undefined,
  });
  return {
    children: [image],
    indent: indent ? { left: indent } : undefined,
    spacing: { before: SHOT_GAP, after: SHOT_GAP },
  };
}
