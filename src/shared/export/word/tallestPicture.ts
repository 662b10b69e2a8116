import { branchSentence } from '../branches';
import { headingsAbove } from '../headings';
import { textHeight } from '../print/textHeight';
import { htmlToText } from '../richtext';
import { stepParts } from '../stepParts';
import { stepTitle } from '../stepTexts';
import type { WordContext } from './context';

/** Millimetres that these usually take beside their texts: gaps, and the title or label. */
const HEADING_ROOM = 25;
const TITLE_ROOM = 12;
const BOX_ROOM = 11;

const LINE_HEIGHT = 1.4;

/**
 * The greatest height, in millimetres, of the picture of the step at this place in the document. A taller one would leave
 * the title or callouts of its step behind on another page. `column` is the width of a picture beside the text.
 */
export function tallestPicture({ doc, template, usable }: WordContext, at: number, column?: number): number {
  const step = doc.steps[at]!;
  const { text: look, stepTitle: titleLook, flow } = template.body;
  const heightOf = (text: string, width: number) => (text ? textHeight(text, look, width, LINE_HEIGHT) : 0);
  const sum = (heights: number[]) => heights.reduce((total, height) => total + height, 0);

  const partHeights = (width: number) =>
    stepParts(step, {
      callout: ({ html }) => BOX_ROOM + heightOf(htmlToText(html), width),
      heading: () => TITLE_ROOM + textHeight(stepTitle(step), titleLook, width, LINE_HEIGHT),
      text: () => heightOf(step.text, width),
      picture: () => 0,
      choices: () =>
        step.branches.length > 0
          ? BOX_ROOM + heightOf(step.branches.map(branchSentence).join('\n'), width)
          : 0,
    }).map(sum) as [head: number, text: number, picture: number];
  const [head, text] = partHeights(usable.width);
  const [, , around] = partHeights(column ?? usable.width);
  const headings = headingsAbove(doc.steps, at).map(
    (above) => HEADING_ROOM + heightOf(above.text, usable.width),
  );
  // In a continuous design, pages may end between the others and the picture.
  const kept = flow === 'flow' ? 0 : around + (column ? 0 : text);

  const most = usable.height * (column ? 0.75 : 0.6);
  const left = usable.height - sum(headings) - head - kept;
  // Where all of it cannot share a page, a small picture would help nobody.
  return left < usable.height / 3 ? most : Math.min(most, left);
}
