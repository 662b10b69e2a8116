import { BLOCK_STYLES } from '../export/callouts';
import type { ExportDocument, ExportImageRef, ExportStep } from '../export/document';
import { stepTitle } from '../export/stepTexts';
import type { BlockPosition, BlockType } from '../records';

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
  const callouts = (...positions: BlockPosition[]) =>
    step.blocks
      .filter(({ position }) => positions.includes(position))
      .map(({ type, title, html }) => write.callout(type, title || BLOCK_STYLES[type].label, html));
  const heading = (numbering && step.number ? `${step.number}. ` : '') + stepTitle(step);
  return [
    ...callouts('before-title'),
    ...(heading ? [write.heading(step.depth === 0 || step.content ? 2 : 3, heading)] : []),
    ...callouts('after-title', 'before-description'),
    write.text(step.html),
    ...callouts('after-description', 'before-image'),
    ...(step.image ? [write.picture(pictureName(step.image), step.image, step)] : []),
    ...callouts('after-image'),
  ];
}

export function documentPieces<T>(doc: ExportDocument, options: ContentOptions, write: PieceWriter<T>): T[] {
  return [
    ...(options.intro && doc.introHtml ? [write.text(doc.introHtml)] : []),
    ...doc.steps.flatMap((step) => stepPieces(step, options.numbering, write)),
  ];
}
