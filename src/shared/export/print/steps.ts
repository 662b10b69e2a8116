import type { ExportDocument, ExportImageRef, ExportStep } from '../document';
import { isHeading, pageStarts } from '../headings';
import { escapeHtml } from '../richtext';
import { stepHtmlParts } from '../stepHtml';
import { stepTitle } from '../stepTexts';
import type { DocumentTemplate } from '../template';

export interface StepsInput {
  template: DocumentTemplate;
  imageSrc(image: ExportImageRef): string;
}

/** Millimetres by which each level of steps is indented. */
const LEVEL_INDENT = 8;
const DEEPEST_INDENT = 4;

/** The section of the steps. Its title is empty when it is not shown. */
export function stepsSection(
  { steps }: Pick<ExportDocument, 'steps'>,
  title: string,
  newPage: boolean,
  input: StepsInput,
): string {
  const starts = pageStarts(steps, input.template.body.flow);
  const breakAbove = (step: ExportStep, at: number) => starts.has(step) && !(title && at === 0);
  const html = steps.map((step, at) => stepHtml(steps, at, breakAbove(step, at), input));
  const startsPage = newPage || (title && steps[0] && starts.has(steps[0]));
  const head = title && `<div class="sec"><h2>${escapeHtml(title)}</h2></div>`;
  return `<section id="sec-steps"${startsPage ? ' class="newpage"' : ''}>${head}${html.join('\n')}</section>`;
}

function stepHtml(
  steps: readonly ExportStep[],
  at: number,
  startsPage: boolean,
  { template, imageSrc }: StepsInput,
): string {
  const step = steps[at]!;
  const { badge, layout, checkboxes } = template.body;
  const indent =
    step.depth > 0
      ? ` style="margin-inline-start: ${Math.min(step.depth, DEEPEST_INDENT) * LEVEL_INDENT}mm"`
      : '';

  const beside = step.image !== null && layout !== 'below';
  const heading = headHtml(step, badge, checkboxes);
  const [head, texts, picture] = stepHtmlParts(step, { heading, imageSrc });
  const body = beside
    ? `<div class="columns ${layout}"><div class="texts">${texts}</div><div class="picture">${picture}</div></div>`
    : texts + picture;

  const classes = [
    'step',
    step.content ? 'content-step' : 'numbered',
    step.depth > 0 ? 'sub' : 'top',
    isHeading(steps, at) && 'heading',
    startsPage && 'newpage',
  ].filter(Boolean);

  return (
    `<section id="step-${escapeHtml(step.id)}" class="${classes.join(' ')}"${indent}>${head}` +
    (body && `<div class="step-body">${body}</div>`) +
    '</section>'
  );
}

function headHtml(step: ExportStep, badge: DocumentTemplate['body']['badge'], checkboxes: boolean): string {
  const level = step.depth > 0 && !step.content ? 'h3' : 'h2';
  const title = escapeHtml(stepTitle(step));
  const tick = checkboxes && !step.content ? '<span class="tick"></span>' : '';
  const filled = badge === 'circle' || badge === 'square';
  const mark = filled && step.number ? `<span class="badge">${step.number}</span>` : '';
  const number = badge === 'text' && step.number ? `<span class="num">${step.number}.</span> ` : '';
  return title || number
    ? `<div class="step-head">${tick}${mark}<${level}>${number}${title}</${level}></div>`
    : '';
}
