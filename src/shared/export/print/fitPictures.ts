import type { ExportDocument, ExportStep } from '../document';
import { num } from '../safeValues';
import { stepTitle } from '../stepTexts';
import type { DocumentTemplate, TextLook } from '../template';
import { pageMm } from '../templateParts';
import { effectiveMargins, PT_MM } from './bands';
import { lineCount } from './fitText';

const PIXEL_MM = 25.4 / 96;
const WIDTHS = [1, 0.95, 0.9, 0.85, 0.8];
/** Space around the text of a callout, and around a picture. */
const CALLOUT_ROOM = 10;
const PICTURE_ROOM = 3;

/**
 * The design with the picture width that leaves the fewest half-empty pages: often the next step would only
 * just not fit. All pictures stay equally wide, and each is made smaller only as far as it saves pages.
 */
export function withFittingPictures(design: DocumentTemplate, doc: ExportDocument): DocumentTemplate {
  const { body } = design;
  if (body.layout !== 'below' || body.flow !== 'keep-together') return design;
  const resized = WIDTHS.map((width) => {
    const screenshot = { ...body.screenshot, width: num(body.screenshot.width, 20, 100) * width };
    const resizedDesign = { ...design, body: { ...body, screenshot } };
    return { design: resizedDesign, cost: pageCount(resizedDesign, doc) / width };
  });
  return resized.reduce((best, other) => (other.cost < best.cost ? other : best)).design;
}

/** About how many pages the steps take. */
function pageCount(design: DocumentTemplate, doc: ExportDocument): number {
  const { top, bottom, left, right } = effectiveMargins(design);
  const paper = pageMm(design.page);
  const room = paper.height - top - bottom;
  const spacing = num(design.body.spacing, 0, 40);
  // With dividers, a step ends in a rule and the space above it.
  const end = design.body.dividers ? spacing : 0;
  const gap = design.body.dividers ? spacing * 0.8 : spacing;
  const startsPage = design.sections.some(({ kind, newPage }) => kind === 'steps' && newPage);
  const opening = startsPage ? 0 : openingHeight(design, doc, paper.width - left - right);
  let pages = 1;
  let used = opening;
  let introduced = 0;
  for (const step of doc.steps) {
    const height = introduced + stepHeight(step, design, paper.width - left - right) + end;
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

function stepHeight(step: ExportStep, { body }: DocumentTemplate, pageWidth: number): number {
  const badge = body.badge === 'circle' || body.badge === 'square' ? body.stepTitle.size * 1.9 * PT_MM : 0;
  const width = pageWidth - Math.min(step.depth, 4) * 8 - (badge && !step.content ? badge + PICTURE_ROOM : 0);
  const title = Math.max(badge, textHeight(stepTitle(step), body.stepTitle, width)) + 2;
  const callouts = step.blocks.map(
    ({ markdown }) => CALLOUT_ROOM + textHeight(`Note\n${markdown}`, body.text, width),
  );
  const choices = step.branches.length > 0 ? CALLOUT_ROOM + (step.branches.length + 1) * 6 : 0;
  const texts = title + textHeight(step.text, body.text, width) + choices;
  return callouts.reduce((sum, height) => sum + height, texts + pictureHeight(step, body, width));
}

function pictureHeight({ image }: ExportStep, body: DocumentTemplate['body'], width: number): number {
  if (!image) return 0;
  const shown = Math.min(image.width * PIXEL_MM, (width * body.screenshot.width) / 100);
  return PICTURE_ROOM + (shown * image.height) / image.width;
}

function textHeight(text: string, { size }: TextLook, width: number): number {
  const paragraphs = text.split('\n').filter((line) => line.trim());
  const lines = lineCount(paragraphs.join('\n'), width, size);
  return paragraphs.length > 0 ? lines * size * 1.5 * PT_MM + paragraphs.length * 1.5 : 0;
}
