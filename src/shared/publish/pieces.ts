import { BLOCK_STYLES } from '../export/callouts';
import type { ExportDocument, ExportImageRef, ExportStep } from '../export/document';
import { stepParts } from '../export/stepParts';
import { stepTitle } from '../export/stepTexts';
import type { BlockType } from '../records';

export interface ContentOptions {
  numbering: boolean;
  intro: boolean;
}

/** How one target writes each piece of a guide. */
export interface PieceWriter<T> {
  text(html: string): T;
  heading(level: 2 | 3, text: string): T;
  /** `title` is empty for an untitled dark callout. */
  callout(type: BlockType, title: string, html: string): T;
  picture(name: string, image: ExportImageRef, step: ExportStep): T;
}

/** The name under which a job carries the picture's bytes. */
export const pictureName = ({ name }: ExportImageRef) => name.replace(/^images\//, '');

export function stepPieces<T>(step: ExportStep, numbering: boolean, write: PieceWriter<T>): T[] {
  const heading = (numbering && step.number ? `${step.number}. ` : '') + stepTitle(step);
  const parts = stepParts<T[]>(
    step,
    {
      callout: ({ type, title, html }) => [write.callout(type, title || BLOCK_STYLES[type].label, html)],
      heading: () => (heading ? [write.heading(step.depth === 0 || step.content ? 2 : 3, heading)] : []),
      text: () => [write.text(step.html)],
      picture: () => (step.image ? [write.picture(pictureName(step.image), step.image, step)] : []),
      choices: () => [],
    },
    true,
  );
  return parts.flat(2) as T[];
}

export function documentPieces<T>(doc: ExportDocument, options: ContentOptions, write: PieceWriter<T>): T[] {
  return [
    ...(options.intro && doc.introHtml ? [write.text(doc.introHtml)] : []),
    ...doc.steps.flatMap((step) => stepPieces(step, options.numbering, write)),
  ];
}
