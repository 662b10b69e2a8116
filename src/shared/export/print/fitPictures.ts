import type { ExportDocument, ExportStep } from '../document';
import { num } from '../safeValues';
import { stepTitle } from '../stepTexts';
import type { DocumentTemplate, TextLook } from '../template';
import { pageMm } from '../template/parts';
import { effectiveMargins, PT_MM } from './bands';
import { lineCount } from './fitText';

const PIXEL_MM = 25.4 / 96;
const SCALES = [1, 0.95, 0.9, 0.85];
/** Space around the text of a callout, and around a picture. */
const CALLOUT_ROOM = 5;
const PICTURE_ROOM = 3;
const TOLERANCE = 2;
/** Texts may well be a little higher than estimated. */
const ESTIMATE_MARGIN = 1.1;
/** A picture is not made smaller than this for its text's sake. */
const LEAST_SHARE = 0.4;
/** The picture's share of a step that shows it beside its text, and the space between the two. */
export const PICTURE_COLUMN = 0.58;
export const COLUMN_GAP = 6;

/**
 * How much of their full width pictures take, so that the fewest pages are half empty: often the next step
 * would only just not fit. All pictures stay equally wide, and smaller only as far as that saves pages.
 */
export function pictureScale(design: DocumentTemplate, doc: ExportDocument): number {
  if (design.body.flow !== 'keep-together') return 1;
  // Pictures a tenth smaller must save a twentieth of the pages.
  const cost = (scale: number) => pageCount(design, doc, scale) / Math.sqrt(scale);
  return SCALES.reduce((best, scale) => (cost(scale) < cost(best) ? scale : best));
}

/**
 * The height in millimetres that a step's text leaves for its picture, where a page could not hold both:
 * a tall picture, such as a phone's, would else stand on a page without its text.
 */
export function pictureRoom(design: DocumentTemplate, step: ExportStep): number | null {
  const { flow, layout } = design.body;
  if (!step.image || flow === 'flow' || layout !== 'below') return null;
  const { width, height } = textArea(design);
  const { texts, picture, around } = stepParts(step, design, width, 1);
  const room = height - (texts + around) * ESTIMATE_MARGIN;
  return picture > room && room > Math.min(picture, height) * LEAST_SHARE ? room : null;
}

/** The part of a page between its margins, in millimetres. */
function textArea(design: DocumentTemplate): { width: number; height: number } {
  const { top, bottom, left, right } = effectiveMargins(design);
  const paper = pageMm(design.page);
  return { width: paper.width - left - right, height: paper.height - top - bottom - TOLERANCE };
}

/** About how many pages the steps take. */
function pageCount(design: DocumentTemplate, doc: ExportDocument, scale: number): number {
  const { width, height: room } = textArea(design);
  const spacing = num(design.body.spacing, 0, 40);
  // With dividers, a step ends in a rule and the space above it.
  const end = design.body.dividers ? spacing : 0;
  const gap = design.body.dividers ? spacing * 0.8 : spacing;
  const startsPage = design.sections.some(({ kind, newPage }) => kind === 'steps' && newPage);
  const opening = startsPage ? 0 : openingHeight(design, doc, width);
  let pages = 1;
  let used = opening;
  let introduced = 0;
  for (const step of doc.steps) {
    const height = introduced + stepHeight(step, design, width, scale) + end;
    // A section's title and text share the page of the step after them.
    introduced = step.content ? height - end + gap : 0;
    if (step.content) continue;
    if (used > 0 && (step.newPage || used + height > room)) {
      pages += 1;
      used = 0;
    }
    used += height + gap;
  }
  return pages;
}

/** Of the title and the introduction. */
function openingHeight({ body }: DocumentTemplate, doc: ExportDocument, width: number): number {
  const title = textHeight(doc.title, body.title, width) + 12;
  return title + (doc.introText ? textHeight(doc.introText, body.text, width) + 20 : 0);
}

function stepHeight(step: ExportStep, design: DocumentTemplate, pageWidth: number, scale: number): number {
  const { texts, picture, around } = stepParts(step, design, pageWidth, scale);
  const columns = step.image !== null && design.body.layout !== 'below';
  return columns ? Math.max(texts, picture + around) : texts + picture + around;
}

/** The heights of a step's title and texts, of its picture, and of what belongs to the picture. */
function stepParts(step: ExportStep, { body }: DocumentTemplate, pageWidth: number, scale: number) {
  const filled = !step.content && (body.badge === 'circle' || body.badge === 'square');
  const badge = filled ? body.stepTitle.size * 1.9 * PT_MM : 0;
  const indent = badge && badge + PICTURE_ROOM;
  const width = pageWidth - Math.min(step.depth, 4) * 8;
  const columns = step.image !== null && body.layout !== 'below';
  const pictureWidth = columns
    ? (width - COLUMN_GAP) * PICTURE_COLUMN * scale
    : ((width - indent) * num(body.screenshot.width, 20, 100) * scale) / 100;
  const textWidth = (columns ? width - pictureWidth - COLUMN_GAP : width) - indent;

  const callouts = (besidePicture: boolean) =>
    step.blocks
      .filter(({ position }) => position.endsWith('-image') === besidePicture)
      .map(({ markdown }) => {
        const room = besidePicture && columns ? pictureWidth : textWidth;
        return CALLOUT_ROOM + textHeight(`Note\n${markdown}`, body.text, room);
      })
      .reduce((sum, height) => sum + height, 0);
  const title = Math.max(badge, textHeight(stepTitle(step), body.stepTitle, textWidth)) + 2;
  const texts = title + textHeight(step.text, body.text, textWidth) + callouts(false);
  const choices = step.branches.length > 0 ? CALLOUT_ROOM + (step.branches.length + 1) * 6 : 0;
  const around = (columns ? 0 : PICTURE_ROOM) + callouts(true) + choices;
  return { texts, picture: pictureHeight(step, pictureWidth), around };
}

function pictureHeight({ image }: ExportStep, width: number): number {
  if (!image) return 0;
  return (Math.min(image.width * PIXEL_MM, width) * image.height) / image.width;
}

function textHeight(text: string, { size }: TextLook, width: number): number {
  const paragraphs = text.split('\n').filter((line) => line.trim());
  const lines = lineCount(paragraphs.join('\n'), width, size);
  return paragraphs.length > 0 ? lines * size * 1.5 * PT_MM + paragraphs.length * 1.5 : 0;
}
