import type { BlockPosition } from '../../records';
import { branchesHtml } from '../branches';
import { calloutsHtml } from '../callouts';
import type { ExportImageRef, ExportStep } from '../document';
import { escapeHtml } from '../richtext';
import { stepTitle } from '../stepTexts';
import type { DocumentTemplate } from '../template';
import { pictureRoom } from './fitPictures';

export interface StepsInput {
  template: DocumentTemplate;
  imageSrc(image: ExportImageRef): string;
}

export function stepHtml(step: ExportStep, { template, imageSrc }: StepsInput): string {
  const { badge, layout, checkboxes, flow } = template.body;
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
  const picture = at('before-image') + figure(step, template, imageSrc) + at('after-image') + choices(step);
  const title = head(step, badge, checkboxes);
  const own = (content: string) => content && `<div class="step-body">${content}</div>`;
  const columns = (beside: string, className: string) =>
    `<div class="step-body columns ${layout}${className}"><div class="texts">${beside}</div>` +
    `<div class="picture">${picture}</div></div>`;

  let content = title + own(texts + picture);
  if (step.image && layout !== 'below') {
    // On a page of its own a step has room for a title over both columns.
    content = flow === 'one-per-page' ? title + columns(texts, '') : columns(title + own(texts), ' titled');
  }

  return (
    `<section id="step-${escapeHtml(step.id)}" class="${classes.join(' ')}"${indent}>` +
    at('before-title') +
    content +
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

function figure(step: ExportStep, template: DocumentTemplate, imageSrc: StepsInput['imageSrc']): string {
  const { image, alt } = step;
  if (!image) return '';
  const { width, height } = image;
  const room = pictureRoom(template, step);
  const style = room ? ` style="--room: ${room.toFixed(1)}mm"` : '';
  return (
    `<figure class="shot"${style}><img src="${escapeHtml(imageSrc(image))}" width="${width}" height="${height}" ` +
    `alt="${escapeHtml(alt)}"></figure>`
  );
}

function choices(step: ExportStep): string {
  return branchesHtml(step, ({ id }) => `#step-${id}`);
}
