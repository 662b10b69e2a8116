import { branchesHtml } from './branches';
import { calloutHtml } from './callouts';
import type { ExportImageRef, ExportStep } from './document';
import { escapeHtml } from './richtext';
import { stepParts } from './stepParts';

interface StepPage {
  heading: string;
  imageSrc(image: ExportImageRef): string;
}

/** A step's parts on a page, in reading order: up to its heading, its text and its picture. */
export function stepHtmlParts(step: ExportStep, { heading, imageSrc }: StepPage): [string, string, string] {
  const [above, text, picture] = stepParts(step, {
    callout: (callout) => calloutHtml(callout, 'block'),
    heading: () => heading,
    text: () => step.html,
    picture: () => figureHtml(step, imageSrc),
    choices: () => branchesHtml(step, ({ id }) => `#step-${id}`),
  });
  return [above.join(''), text.join(''), picture.join('')];
}

/** `attributes` is markup with a leading blank. */
export function figureHtml(
  { image, alt }: ExportStep,
  imageSrc: StepPage['imageSrc'],
  attributes = '',
): string {
  if (!image) return '';
  return (
    `<figure class="shot"><img src="${escapeHtml(imageSrc(image))}" width="${image.width}" ` +
    `height="${image.height}"${attributes} alt="${escapeHtml(alt)}"></figure>`
  );
}
