import type { BlockPosition } from '../../records';
import { branchesHtml } from '../branches';
import { calloutsHtml } from '../callouts';
import type { ExportImageRef, ExportStep } from '../document';
import type { ExportOptions } from '../options';
import { escapeHtml } from '../richtext';
import { stepTitle } from '../stepTexts';

/** "pdf" is a page laid out for paper. */
export type PageMode = 'html' | 'pdf';

export interface StepInput {
  options: Pick<ExportOptions, 'numbering' | 'checkboxes'>;
  mode: PageMode;
  imageSrc(image: ExportImageRef): string;
}

export function stepHtml(step: ExportStep, input: StepInput): string {
  const at = (...positions: BlockPosition[]) =>
    positions.map((position) => calloutsHtml(step, position)).join('');
  const classes = [
    'step',
    step.content ? 'content-step' : 'numbered',
    step.depth > 0 && 'sub',
    step.newPage && input.mode === 'pdf' && 'newpage',
  ].filter(Boolean);
  const depth = step.depth > 0 ? ` style="--depth: ${Math.min(step.depth, 4)}"` : '';
  return (
    `<section class="${classes.join(' ')}" id="step-${escapeHtml(step.id)}"${depth}>${at('before-title')}` +
    `${head(step, input)}<div class="body">` +
    at('after-title', 'before-description') +
    step.html +
    at('after-description', 'before-image') +
    figure(step, input) +
    at('after-image') +
    branchesHtml(step, ({ id }) => `#step-${id}`) +
    '</div></section>'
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

function figure({ image, alt }: ExportStep, { imageSrc }: StepInput): string {
  if (!image) return '';
  return (
    `<figure class="shot"><img src="${escapeHtml(imageSrc(image))}" width="${image.width}" ` +
    `height="${image.height}" alt="${escapeHtml(alt)}"></figure>`
  );
}
