import { inkOn } from '../../colors';
import { BLOCK_STYLES } from '../callouts';
import type { ExportCallout, ExportStep } from '../document';
import type { Picture } from '../picture';
import { htmlToBlocks, htmlToText, type RichBlock } from '../richtext';
import { stepTitle } from '../stepTexts';
import { fit, heading, hex, label, outlinedPlate, plate } from './shapes';
import { type Box, type Shape, type Slide, W } from './slide';
import { textRuns } from './textRuns';

const TOP = 1.35;
const BOTTOM = 7.05;
const GAP = 0.15;
const FULL_WIDTH = 12.133;

/** The text column. Heights are estimated from the characters that a line holds. */
const BESIDE_PICTURE = { x: 9.3, width: 3.433, size: 15, perLine: 34, perCalloutLine: 38 };
const ALONE = { x: 0.6, width: FULL_WIDTH, size: 18, perLine: 110, perCalloutLine: 120 };

/** Characters of 1 point that a step's badge is wide. */
const LONGEST_AT_1PT = 70;

interface StepLook {
  numbering: boolean;
  accent: string;
}

function stepNoteTitle({ number, title }: ExportStep, { numbering }: StepLook): string {
  return (numbering && number ? `Step ${number}: ` : '') + title;
}

/** The step's slide, and further ones for callouts that do not fit on it. */
export function stepSlides(step: ExportStep, picture: Picture | null, look: StepLook): Slide[] {
  const blocks = htmlToBlocks(step.html);
  const callouts = step.blocks.map((callout) => ({ ...callout, text: htmlToText(callout.html) }));
  const noteTitle = stepNoteTitle(step, look);
  const notes = [noteTitle, step.text, ...callouts.map(({ text }) => text)].filter(Boolean).join('\n\n');
  const strip = plate([0, 0, W, 0.08], look.accent);
  const { x, width, size, perLine, perCalloutLine } = picture ? BESIDE_PICTURE : ALONE;

  let slide: Slide = { shapes: [strip, ...head(step, look)], notes };
  const slides = [slide];
  if (picture) slide.shapes.push(...framed(picture, step.title, blocks.length + callouts.length > 0));

  let y = TOP;
  if (blocks.length > 0) {
    const lines = blocks.reduce((sum, block) => sum + lineCount(textOf(block), perLine), 0);
    const height = Math.min(3.4, 0.45 + lines * 0.32);
    const [box, paragraphs] = [[x, y, width, height] as const, textRuns(blocks, size)];
    slide.shapes.push({ kind: 'text', box, paragraphs, anchor: 'top', shrink: true, margin: 0 });
    y += height + GAP;
  }
  for (const callout of callouts) {
    const height = calloutHeight(callout.text, perCalloutLine);
    if (y + height > BOTTOM) {
      const title = heading([0.6, 0.32, FULL_WIDTH, 0.8], `${noteTitle} (continued)`, 24, { shrink: true });
      slide = { shapes: [strip, title] };
      slides.push(slide);
      y = TOP;
    }
    slide.shapes.push(...calloutBox(callout, [x, y, width, height]));
    y += height + GAP;
  }
  slide.notes = notes;
  return slides;
}

function head(step: ExportStep, { numbering, accent }: StepLook): Shape[] {
  const title = (x: number) =>
    heading([x, 0.32, W - x - 0.6, 0.8], stepTitle(step), step.content ? 30 : 24, { shrink: true });
  if (!numbering || !step.number) return [title(0.6)];
  const box: Box = [0.6, 0.42, 0.6, 0.6];
  const { length } = step.number;
  const size = length > 2 ? Math.min(11, Math.floor(LONGEST_AT_1PT / length)) : 16;
  const number = { text: step.number, size, bold: true, color: hex(inkOn(`#${accent}`)) };
  // With the usual inner margin "2.10" would wrap.
  return [
    { kind: 'ellipse', box, fill: accent },
    label(box, number, { centered: true, margin: 0 }),
    title(1.4),
  ];
}

function framed(picture: Picture, alt: string, besideText: boolean): Shape[] {
  const box = fit(picture.width, picture.height, [0.6, TOP, besideText ? 8.4 : FULL_WIDTH, 5.7]);
  return [
    { kind: 'picture', box, file: picture, alt },
    { kind: 'rect', box, line: { color: 'E2E8F0', width: 0.75 } },
  ];
}

function lineCount(text: string, perLine: number): number {
  if (!text) return 0;
  return text.split('\n').reduce((sum, line) => sum + Math.max(1, Math.ceil(line.length / perLine)), 0);
}

/** Long texts shrink to fit; lines that were typed one below the other get the room that they need. */
function calloutHeight(text: string, perLine: number): number {
  const estimate = Math.min(1.6, 0.5 + Math.ceil(text.length / perLine) * 0.28);
  if (!text.includes('\n')) return estimate;
  return Math.max(estimate, Math.min(BOTTOM - TOP, 0.12 + (lineCount(text, perLine) + 1) * 0.25));
}

const textOf = ({ runs }: RichBlock) => runs.map(({ text }) => text).join('');

function calloutBox({ type, title, text }: ExportCallout & { text: string }, box: Box): Shape[] {
  const [x, y, width, height] = box;
  const style = BLOCK_STYLES[type];
  const name = title || style.label;
  const look = { size: 13, color: hex(style.text) };
  const runs = [
    ...(name ? [{ ...look, text: `${name}\n`, bold: true }] : []),
    { ...look, text: text || ' ' },
  ];
  return [
    outlinedPlate(box, hex(style.bg)),
    plate([x, y, 0.06, height], hex(style.border)),
    {
      kind: 'text',
      box: [x + 0.15, y, width - 0.2, height],
      // Not by a label of ours.
      paragraphs: [{ runs, directedBy: title || text }],
      shrink: true,
      margin: 4,
    },
  ];
}
