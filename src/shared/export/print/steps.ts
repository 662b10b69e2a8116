import type { BlockPosition } from '../../records';
import { branchesHtml } from '../branches';
import { calloutsHtml } from '../callouts';
import type { ExportImageRef, ExportStep } from '../document';
import { escapeHtml } from '../richtext';
import { stepTitle } from '../stepTexts';
import type { DocumentTemplate } from '../template';

export interface StepsInput {
  template: DocumentTemplate;
  imageSrc(image: ExportImageRef): string;
}

export function stepHtml(step: ExportStep, { template, imageSrc }: StepsInput): string {
  const { badge, layout, checkboxes } = template.body;
  const at = (...positions: BlockPosition[]) =>
    positions.map((position) => calloutsHtml(step, position)).join('');

  const classes = [
    'step',
    step.content ? 'content-step' : 'numbered',
    step.depth > 0 ? 'sub' : 'top',
    step.newPage && 'newpage',
  ].filter(Boolean);
  const indent = step.depth > 0 ? ` style="margin-inline-start: ${Math.min(step.depth, 4) * 8}mm"` : '';

  const texts = at('after-title', 'before-description') + step.html + at('after-description');
  const picture = at('before-image') + figure(step, imageSrc) + at('after-image') + choices(step);
  const body =
    step.image && layout !== 'below'
      ? `<div class="columns ${layout}"><div class="texts">${texts}</div><div class="picture">${picture}</div></div>`
      : texts + picture;

  return (
    `<section id="step-${escapeHtml(step.id)}" class="${classes.join(' ')}"${indent}>` +
    at('before-title') +
    head(step, badge, checkboxes) +
    (body && `<div class="step-body">${body}</div>`) +
    '</section>'
  );
}

function head(step: ExportStep, badge: DocumentTemplate['body']['badge'], checkboxes: boolean): string {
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

function figure(step: ExportStep, imageSrc: StepsInput['imageSrc']): string {
  const { image, alt } = step;
  if (!image) return '';
  const { width, height } = image;
  return (
    `<figure class="shot"><img src="${escapeHtml(imageSrc(image))}" width="${width}" height="${height}" ` +
    `alt="${escapeHtml(alt)}"></figure>`
  );
}

function choices(step: ExportStep): string {
  return branchesHtml(step, ({ id }) => `#step-${id}`);
}
