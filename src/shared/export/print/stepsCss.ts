import { inkOn } from '../../colors';
import type { BlockType } from '../../records';
import { BLOCK_STYLES, type BlockStyle } from '../callouts';
import { lookCss, num, safeColor, safeFont } from '../safeValues';
import type { DocumentTemplate, TemplateBody } from '../template';
import { pageMm } from '../template/parts';
import { effectiveMargins } from './bands';

/** Between the parts of a step's head, in points. */
const HEAD_GAP = 9;

/** Millimetres that a picture leaves on its page for the title of its step and, when it is below it, for the text. */
const ROOM_ABOVE = { below: 38, right: 12, left: 12 };
const LEAST_HEIGHT = 40;

/** `ink` is the accent as text can be read in it. */
export function stepsCss(design: DocumentTemplate, accent: string, ink: string): string {
  const { body } = design;
  const gap = num(body.spacing, 0, 40);
  return `
.step { margin-bottom: ${gap}mm; }
${body.dividers ? dividerCss(gap) : ''}
${headCss(body, accent, ink)}
.heading, .step > .block { break-after: avoid; }
.step > .block:first-child { margin-top: 0; }
.step-body > :last-child, .texts > :last-child { margin-bottom: 0; }
.columns { display: flex; align-items: flex-start; gap: 6mm; }
.columns.left { flex-direction: row-reverse; }
.texts { flex: 0 1 42%; min-width: 0; }
.picture { flex: 0 1 58%; min-width: 0; }
${pictureCss(design)}
.block, .branches { border-radius: 2pt; padding: 2.4mm 3.5mm; margin: 2.5mm 0; }
.block { font-size: ${Math.max(6, body.text.size - 0.5)}pt; }
.block > strong, .branches > strong { display: block; margin-bottom: 0.5mm; }
.block p { margin: 0 0 0.5mm; }
${calloutsCss(body.callouts)}
.branches { border: 0.3mm solid #e2e8f0; border-inline-start: 1mm solid #1f66dd; break-inside: avoid; }
.branches ul { margin: 1mm 0 0; padding-inline-start: 5mm; }`;
}

function dividerCss(gap: number): string {
  return `.step + .step { border-top: 0.75pt solid #cbd5e1; padding-top: ${(gap * 0.8).toFixed(2)}mm; }`;
}

/** Number, title and tick box stand on one line. */
function headCss(body: TemplateBody, accent: string, ink: string) {
  const { stepTitle, heading, badge } = body;
  const size = num(stepTitle.size, 4, 200);
  const badgeSize = Math.round(size * 1.9);
  const filled = badge === 'circle' || badge === 'square';
  // Brings the title's first line to the middle of the badge.
  const titleDrop = filled ? Math.max(0, (badgeSize - size * 1.3) / 2) : 0;
  return `
.step-head {
  display: flex; align-items: flex-start; gap: ${HEAD_GAP}pt; margin-bottom: 2mm; break-inside: avoid;
}
/* A numbered step of nothing but its title may end a page. */
.step-head > * { break-after: auto; }
.step-head:not(:last-child), .content-step > .step-head { break-after: avoid; }
.step-head h2, .step-head h3 {
  ${lookCss(stepTitle)}; line-height: 1.3; margin: 0; min-width: 0; padding-top: ${titleDrop.toFixed(2)}pt;
}
.step-head h3 { font-size: ${Math.max(6, size - 1.5)}pt; }
.content-step .step-head h2 { ${lookCss(heading)}; padding-top: 0; }
.badge {
  flex: none; min-width: ${badgeSize}pt; height: ${badgeSize}pt; padding: 0 4pt; text-align: center;
  border-radius: ${badge === 'circle' ? badgeSize / 2 : 3}pt; background: ${accent}; color: ${inkOn(accent)};
  font: 700 ${Math.round(size * 0.92)}pt/${badgeSize}pt ${safeFont(stepTitle.font)};
}
.num { color: ${ink}; margin-inline-end: 0.35em; }
.tick {
  flex: none; width: ${size}pt; height: ${size}pt; margin-top: ${(0.2 * size).toFixed(2)}pt;
  border: 1.2pt solid #64748b; border-radius: 2pt;
}
.step-body { margin-inline-start: ${filled ? badgeSize + HEAD_GAP : 0}pt; }
.content-step .step-body { margin-inline-start: 0; }`;
}

function pictureCss(design: DocumentTemplate): string {
  const { screenshot, layout } = design.body;
  const { top, bottom } = effectiveMargins(design);
  const tallest = Math.max(LEAST_HEIGHT, pageMm(design.page).height - top - bottom - ROOM_ABOVE[layout]);
  // An outline lies over the picture; a border beside it is swallowed when a viewer rounds the picture up.
  const frame = `outline: 0.75pt solid ${safeColor(screenshot.borderColor, '#e2e8f0')}; outline-offset: -0.75pt;`;
  return `
.shot { margin: 3mm 0 0; break-inside: avoid; }
.columns .shot { margin-top: 0; }
.shot img {
  display: block; width: auto; height: auto;
  max-width: ${num(screenshot.width, 20, 100)}%; max-height: ${tallest.toFixed(1)}mm; border-radius: ${num(screenshot.radius, 0, 20)}mm;
  ${screenshot.border ? frame : ''}
  ${screenshot.shadow ? 'box-shadow: 0 0.8mm 2.5mm rgba(15, 23, 42, 0.22);' : ''}
}
/* The shadow of a picture at the edge of a page would also fall on the next page or the one before. */
${screenshot.shadow ? 'main { display: flow-root; overflow-y: clip; }' : ''}
.columns .shot img { max-width: 100%; }`;
}

const CALLOUT_RULES: Record<TemplateBody['callouts'], (type: BlockType, style: BlockStyle) => string> = {
  tinted: (type, { bg, border, text }) =>
    `.block-${type} { background: ${bg}; border-inline-start: 3pt solid ${border}; color: ${text}; }
.block-${type} a[href] { color: inherit; }`,
  outlined: (type, { border }) =>
    `.block-${type} { border: 0.75pt solid ${border}; }
.block-${type} > strong { color: ${border}; }`,
  bar: (type, { border }) =>
    `.block-${type} { border-inline-start: 3pt solid ${border}; }
.block-${type} > strong { color: ${border}; }`,
};

function calloutsCss(callouts: TemplateBody['callouts']): string {
  return Object.entries(BLOCK_STYLES)
    .map(([type, style]) => CALLOUT_RULES[callouts](type as BlockType, style))
    .join('\n');
}
