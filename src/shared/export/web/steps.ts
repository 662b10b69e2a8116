import type { ExportImageRef, ExportStep } from '../document';
import type { ExportOptions } from '../options';
import { escapeHtml } from '../richtext';
import { stepHtmlParts } from '../stepHtml';
import { stepTitle } from '../stepTexts';

/** "pdf" is a page laid out for paper. */
export type PageMode = 'html' | 'pdf';

export interface StepInput {
  options: Pick<ExportOptions, 'numbering' | 'checkboxes'>;
  mode: PageMode;
  imageSrc(image: ExportImageRef): string;
}

export function stepHtml(step: ExportStep, input: StepInput): string {
  const classes = [
    'step',
    step.content ? 'content-step' : 'numbered',
    step.depth > 0 && 'sub',
    step.newPage && input.mode === 'pdf' && 'newpage',
  ].filter(Boolean);
  const depth = step.depth > 0 ? ` style="--depth: ${Math.min(step.depth, 4)}"` : '';
  const [above, ...body] = stepHtmlParts(step, { heading: head(step, input), imageSrc: input.imageSrc });
  return (
    `<section class="${classes.join(' ')}" id="step-${escapeHtml(step.id)}"${depth}>${above}` +
    `<div class="body">${body.join('')}</div></section>`
  );
}

function head(step: ExportStep, { options, mode }: StepInput): string {
  const level = step.depth > 0 && !step.content ? 'h3' : 'h2';
  const title = escapeHtml(stepTitle(step));
  const checkbox =
    options.checkboxes && !step.content
      ? `<input type="checkbox" class="check" aria-label="Done"${mode === 'pdf' ? ' disabled' : ''}>`
      : '';
  const badge = options.numbering && step.number ? `<span class="badge">${step.number}</span>` : '';
  return title ? `<div class="step-head">${checkbox}${badge}<${level}>${title}</${level}></div>` : '';
}
