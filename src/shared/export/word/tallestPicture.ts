import { branchSentence } from '../branches';
import { headingsAbove } from '../headings';
import { stepsHeading, visibleSections } from '../print/sections';
import { textHeight } from '../print/textHeight';
import { htmlToBlocks } from '../richtext';
import { stepParts } from '../stepParts';
import { stepTitle } from '../stepTexts';
import type { TextLook } from '../template';
import type { WordContext } from './context';
import { stepWidths } from './stepWidths';
import { fit, PX_MM, TW_MM } from './units';

/** Millimetres that these usually take beside their texts: gaps, and the title or label. */
const HEADING_ROOM = 23;
const TITLE_ROOM = 12;
const BOX_ROOM = 11;

/** Millimetres below each paragraph. */
const PARAGRAPH_GAP = 1.4;

/** The design's own font, and the wider but lower one that programs without it take. */
const FONTS = [
  { width: 1, lineHeight: 1.35 },
  { width: 1.2, lineHeight: 1.17 },
];

const linesHeight = (text: string, look: TextLook, width: number) =>
  Math.max(...FONTS.map((font) => textHeight(text, look, width / font.width, font.lineHeight)));

/**
 * The greatest height, in millimetres, of the picture of the step at this place in the document. A taller one would leave
 * the title or callouts of its step behind on another page.
 */
export function tallestPicture(context: WordContext, at: number): number {
  const { template, usable } = context;
  const most = usable.height * (template.body.layout === 'below' ? 0.6 : 0.75);
  const { alone, belowHeadings } = roomForPicture(context, at);
  const left = partsFromText(context, at) ? alone : belowHeadings;
  // Where all of it cannot share a page, a small picture would help nobody.
  return left < usable.height / 3 ? most : Math.min(most, left);
}

/** Whether a page has room for the step at this place and its picture, but not for the text that introduces it too. */
export function partsFromText(context: WordContext, at: number): boolean {
  const { doc, usable } = context;
  const step = doc.steps[at];
  if (!step?.image || !headingsAbove(doc.steps, at).at(-1)?.text) return false;
  const { width, height } = step.image;
  const whole = fit(width, height, stepWidths(context, step).widestPicture * PX_MM, Infinity).height / PX_MM;
  const readable = Math.min(whole, usable.height / 3);
  const { alone, belowHeadings, textBeside } = roomForPicture(context, at);
  const least = Math.max(readable, textBeside);
  return belowHeadings < least && least <= alone;
}

/** Whether a page has room for the step's title and the text beside its picture. */
export function fitsBesidePicture(context: WordContext, at: number): boolean {
  const { alone, textBeside } = roomForPicture(context, at);
  return textBeside <= alone;
}

/**
 * The heights, in millimetres, that a page leaves for the picture of a step without and with the headings above it, and
 * the height that the text beside the picture takes of them.
 */
function roomForPicture(context: WordContext, at: number) {
  const { doc, template, sop, usable } = context;
  const step = doc.steps[at]!;
  const { text: look, stepTitle: titleLook, flow, layout } = template.body;
  const { textColumn, widestPicture } = stepWidths(context, step);
  const column = layout === 'below' ? undefined : widestPicture;
  const sum = (heights: number[]) => heights.reduce((total, height) => total + height, 0);
  const heightOf = (texts: string[], width: number) =>
    sum(texts.map((text) => linesHeight(text, look, width) + PARAGRAPH_GAP));
  const richHeight = (html: string, width: number) =>
    heightOf(
      htmlToBlocks(html).map(({ runs }) => runs.map(({ text }) => text).join('')),
      width,
    );

  const partHeights = (width: number) =>
    stepParts(step, {
      callout: ({ html }) => BOX_ROOM + richHeight(html, width),
      heading: () => TITLE_ROOM + linesHeight(stepTitle(step), titleLook, width),
      text: () => richHeight(step.html, width),
      picture: () => 0,
      choices: () =>
        step.branches.length > 0 ? BOX_ROOM + heightOf(step.branches.map(branchSentence), width) : 0,
    }).map(sum) as [head: number, text: number, picture: number];
  const [head, text] = partHeights(usable.width);
  const [, , around] = partHeights(column ?? usable.width);
  const headings = headingsAbove(doc.steps, at).map(
    (above) => HEADING_ROOM + richHeight(above.html, usable.width),
  );
  // The heading of all steps stands above the first.
  if (headings.length === at && stepsHeading(visibleSections(template, sop, doc)))
    headings.push(HEADING_ROOM);
  // In a continuous design, pages may end between the others and the picture.
  const kept = flow === 'flow' ? 0 : around + (column ? 0 : text);

  const alone = usable.height - head - kept;
  const textBeside = column ? partHeights(textColumn / TW_MM)[1] - around : 0;
  return { alone, belowHeadings: alone - sum(headings), textBeside };
}
