import { BLOCK_STYLES } from '../callouts';
import type { ExportCallout, ExportStep } from '../document';
import { htmlToText } from '../richtext';
import { num } from '../safeValues';
import { stepTitle } from '../stepTexts';
import type { DocumentTemplate } from '../template';
import { pageMm } from '../template/parts';
import { effectiveMargins, PT_MM } from './bands';
import { textHeight } from './textHeight';

/** Millimetres that stand above a picture: a head of one line and, when the picture is below its text, a few lines. */
const USUAL_ROOM = { below: 38, right: 12, left: 12 };
const USUAL_HEAD = 12;
/** Instead of those lines where there is no text. */
const SPARE_ROOM = 10;
const LEAST_HEIGHT = 40;

/** Percentage of the width of a step that its texts have beside its picture. */
export const TEXTS_SHARE = 42;

/** Between the parts of a step's head, in points. */
export const HEAD_GAP = 9;

/** Between the rule above a step and the step, as a share of the space between steps. */
export const DIVIDER_ROOM = 0.8;

/** Millimetres by which each level of steps is indented. */
const LEVEL_INDENT = 8;
const DEEPEST_INDENT = 4;

export const stepIndent = ({ depth }: ExportStep) => Math.min(depth, DEEPEST_INDENT) * LEVEL_INDENT;

/**
 * The tallest that a picture may be, in millimetres, to stand on one page with the head of its step and the headings
 * above that.
 */
export function tallestPicture(
  design: DocumentTemplate,
  step: ExportStep,
  headings: readonly string[],
): number {
  const { top, bottom } = effectiveMargins(design);
  const head =
    headHeight(design, step) + headings.reduce((sum, text) => sum + headingHeight(design, text), 0);
  const usual = USUAL_ROOM[design.body.layout];
  const lines = usual - USUAL_HEAD;
  const hasText = step.text !== '' || step.blocks.length > 0;
  const room = Math.max(usual, head + (hasText ? lines : Math.min(lines, SPARE_ROOM)));
  return Math.max(LEAST_HEIGHT, pageMm(design.page).height - top - bottom - room);
}

/** The sizes of a step's title and its badge, in points. */
export function headSizes({ stepTitle: { size }, badge }: DocumentTemplate['body']) {
  const title = num(size, 4, 200);
  const badgeSize = Math.round(title * 1.9);
  const filled = badge === 'circle' || badge === 'square';
  return {
    title,
    subTitle: Math.max(6, title - 1.5),
    badge: badgeSize,
    filled,
    /** Brings the title's first line to the middle of the badge. */
    titleDrop: filled ? Math.max(0, (badgeSize - title * 1.3) / 2) : 0,
  };
}

export function textWidthOf({ page }: DocumentTemplate): number {
  return pageMm(page).width - page.margins.left - page.margins.right;
}

/** From the top of the step to what follows its title. */
function headHeight(design: DocumentTemplate, step: ExportStep): number {
  const { body } = design;
  const width = textWidthOf(design) - stepIndent(step);
  const sizes = headSizes(body);
  const look = { ...body.stepTitle, size: step.depth > 0 ? sizes.subTitle : sizes.title };
  const beside =
    (sizes.filled && step.number ? sizes.badge + HEAD_GAP : 0) +
    (body.checkboxes ? sizes.title + HEAD_GAP : 0);
  const number = body.badge === 'text' && step.number ? `${step.number}. ` : '';
  const title = textHeight(number + stepTitle(step), look, width - beside * PT_MM, 1.3);
  const callouts = step.blocks.filter(({ position }) => position === 'before-title');
  return (
    callouts.reduce((sum, callout) => sum + calloutHeight(design, callout, width), 0) +
    Math.max(sizes.badge * PT_MM, sizes.titleDrop * PT_MM + title) +
    2 +
    (body.dividers ? num(body.spacing, 0, 40) * DIVIDER_ROOM : 0)
  );
}

function headingHeight(design: DocumentTemplate, text: string): number {
  const { heading, spacing } = design.body;
  return textHeight(text, heading, textWidthOf(design), 1.3) + 3 + Math.max(7, num(spacing, 0, 40));
}

function calloutHeight({ body }: DocumentTemplate, { type, title, html }: ExportCallout, width: number) {
  const look = { ...body.text, size: Math.max(6, body.text.size - 0.5) };
  const label = title || BLOCK_STYLES[type].label;
  const text = (label && `${label}\n`) + htmlToText(html);
  return textHeight(text, look, width - 7, 1.5) + 10;
}
