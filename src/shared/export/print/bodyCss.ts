import { DEFAULT_ACCENT, inkOn, readableOn, WHITE, withOpacity } from '../../colors';
import type { BlockType } from '../../records';
import { BLOCK_STYLES, type BlockStyle } from '../callouts';
import { lookCss, num, safeColor, safeFont } from '../safeValues';
import type { DocumentTemplate, TemplateBody } from '../template';
import { pageMm } from '../templateParts';
import { effectiveMargins } from './bands';

/** Room that a step's head and text take beside its picture, in millimetres. */
const HEAD_ROOM = { below: 38, right: 12, left: 12 };
/** And a section's title and text above it. */
const SECTION_ROOM = 24;
const LEAST_PICTURE_HEIGHT = 40;

/** Between the parts of a step's head, in points. */
const HEAD_GAP = 9;

/** The style sheet of the printed pages. Sizes are in points and millimetres. */
export function bodyCss(design: DocumentTemplate): string {
  const { body } = design;
  const accent = safeColor(body.accent, DEFAULT_ACCENT);
  return [
    pageCss(body, accent),
    tablesCss(accent),
    contentsCss,
    stepsCss(design, accent),
    flowCss(body),
  ].join('\n');
}

function pageCss({ title, heading, text, dividers }: TemplateBody, accent: string): string {
  const rule = dividers ? `border-bottom: 0.75pt solid ${accent}; padding-bottom: 1.5mm;` : '';
  return `
* { box-sizing: border-box; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
body { margin: 0; ${lookCss(text)}; line-height: 1.5; overflow-wrap: break-word; orphans: 3; widows: 3; }
a { color: ${readableOn(accent, WHITE)}; }
p { margin: 0 0 2mm; }
h1, h2, h3, h4 { break-after: avoid; break-inside: avoid; text-wrap: pretty; }
h1 { ${lookCss(title)}; line-height: 1.2; margin: 0 0 2mm; text-wrap: balance; }
.meta { color: #64748b; font-size: ${Math.max(7, text.size - 1.5)}pt; margin: 0 0 8mm; }
.sec { margin-bottom: 7mm; }
.sec > h2 { ${lookCss(heading)}; line-height: 1.25; margin: 0 0 3mm; ${rule} }
.sec ul, .sec ol, .step-body ul, .step-body ol { margin: 0 0 2mm; padding-left: 6mm; }
li { margin-bottom: 1mm; }
li > p { margin: 0; }
.newpage { break-before: page; }
code { background: #f1f5f9; padding: 0 1mm; border-radius: 1mm; font-family: ${safeFont('Consolas')}; font-size: 0.92em; }
pre { background: #f1f5f9; padding: 2.5mm 3mm; border-radius: 1.5mm; white-space: pre-wrap; margin: 0 0 2mm; }
pre code { background: none; padding: 0; }
blockquote { border-left: 2pt solid #cbd5e1; margin: 2mm 0; padding-left: 3mm; color: #475569; }`;
}

function tablesCss(accent: string): string {
  return `
.grid { width: 100%; border-collapse: collapse; margin: 1mm 0 2mm; }
.grid th, .grid td { border: 0.75pt solid #94a3b8; padding: 1.6mm 2.4mm; text-align: left; vertical-align: top; }
.grid th { background: ${withOpacity(accent, 0.08)}; font-weight: 600; }
.grid tr { break-inside: avoid; }
.kv th { width: 34%; }
.sign td { height: 13mm; }
#sec-signoff { break-inside: avoid; }`;
}

const contentsCss = `
.toc ol { list-style: none; margin: 0; padding: 0; }
.toc li { margin-bottom: 1.2mm; line-height: 1.3; break-inside: avoid; }
.toc a { display: flex; align-items: last baseline; gap: 2mm; color: inherit; text-decoration: none; }
.toc-title { flex: none; max-width: 85%; }
.toc-title:has(.toc-num) { padding-left: 3em; text-indent: -3em; }
.toc-section { font-weight: 600; }
.toc-num { display: inline-block; min-width: 2.4em; margin-right: 0.6em; text-indent: 0; color: #64748b; font-variant-numeric: tabular-nums; }
.toc-leader { flex: 1; border-bottom: 0.75pt dotted #94a3b8; transform: translateY(-1mm); }
.toc-page { min-width: 5mm; text-align: right; font-variant-numeric: tabular-nums; }`;

function stepsCss(design: DocumentTemplate, accent: string): string {
  const { stepTitle, heading, text, badge, spacing, dividers, layout, screenshot, checkboxes } = design.body;
  const size = num(stepTitle.size, 4, 200);
  const badgeSize = Math.round(size * 1.9);
  const filled = badge === 'circle' || badge === 'square';
  const gap = num(spacing, 0, 40);
  const margins = effectiveMargins(design);
  const usable = pageMm(design.page).height - margins.top - margins.bottom;
  const tallest = (room: number) =>
    `max-height: ${Math.max(LEAST_PICTURE_HEIGHT, usable - room).toFixed(1)}mm;`;
  const subSize = Math.max(6, size - 1.5);
  const centered = (fontSize: number) =>
    filled ? `padding-top: ${Math.max(0, (badgeSize - fontSize * 1.3) / 2).toFixed(2)}pt;` : '';
  const indent = (filled ? badgeSize + HEAD_GAP : 0) + (checkboxes ? size + HEAD_GAP : 0);
  return `
.step { margin-bottom: ${gap}mm; }
${dividers ? dividerCss(gap) : ''}
.step-head { display: flex; align-items: flex-start; gap: ${HEAD_GAP}pt; margin-bottom: 2mm; break-after: avoid; break-inside: avoid; }
.step-head h2, .step-head h3 {
  ${lookCss(stepTitle)}; line-height: 1.3; margin: 0; min-width: 0;
  ${centered(size)}
}
.step-head h3 { font-size: ${subSize}pt; ${centered(subSize)} }
.content-step .step-head h2 { ${lookCss(heading)}; padding-top: 0; }
.badge {
  flex: none; min-width: ${badgeSize}pt; height: ${badgeSize}pt; padding: 0 4pt;
  border-radius: ${badge === 'circle' ? badgeSize / 2 : 3}pt; background: ${accent}; color: ${inkOn(accent)};
  font: 700 ${Math.round(size * 0.92)}pt/${badgeSize}pt ${safeFont(stepTitle.font)}; text-align: center;
}
.num { color: ${readableOn(accent, WHITE)}; margin-right: 0.35em; }
.tick {
  flex: none; width: ${size}pt; height: ${size}pt; margin-top: ${(filled ? (badgeSize - size) / 2 : 0.2 * size).toFixed(2)}pt;
  border: 1.2pt solid #64748b; border-radius: 2pt;
}
.step-body { margin-left: ${indent}pt; }
.content-step .step-body { margin-left: 0; }
.step-body > :last-child, .texts > :last-child { margin-bottom: 0; }
.columns { display: flex; align-items: flex-start; gap: 6mm; }
.columns.left { flex-direction: row-reverse; }
.texts { flex: 0 1 42%; min-width: 0; }
.picture { flex: 0 1 58%; min-width: 0; }
.shot { margin: 3mm 0 0; break-inside: avoid; }
.columns .shot { margin-top: 0; }
.shot img {
  display: block; width: auto; height: auto; max-width: ${num(screenshot.width, 20, 100)}%; ${tallest(HEAD_ROOM[layout])}
  border-radius: ${num(screenshot.radius, 0, 20)}mm;
  ${screenshot.border ? `border: 0.75pt solid ${safeColor(screenshot.borderColor, '#e2e8f0')};` : ''}
  ${screenshot.shadow ? 'box-shadow: 0 0.8mm 2.5mm rgba(15, 23, 42, 0.22);' : ''}
}
.columns .shot img { max-width: 100%; }
.content-step + .step .shot img { ${tallest(HEAD_ROOM[layout] + SECTION_ROOM)} }
.block, .branches {
  border-radius: 2pt; padding: 2.4mm 3.5mm; margin: 2.5mm 0; font-size: ${Math.max(6, text.size - 0.5)}pt; break-inside: avoid;
}
.block > strong, .branches > strong { display: block; margin-bottom: 0.5mm; break-after: avoid; }
.block p { margin: 0 0 0.5mm; }
${calloutsCss(design.body.callouts)}
.branches { border: 0.3mm solid #e2e8f0; border-left: 1mm solid ${accent}; }
.branches ul { margin: 1mm 0 0; padding-left: 5mm; }`;
}

/** The rule belongs to the step above it: under a page's header it would stand there a second time. */
function dividerCss(gap: number): string {
  return `.step:has(+ .step) {
  border-bottom: 0.75pt solid #cbd5e1; padding-bottom: ${gap}mm; margin-bottom: ${gap * 0.8}mm;
}`;
}

const CALLOUT_RULES: Record<TemplateBody['callouts'], (type: BlockType, style: BlockStyle) => string> = {
  tinted: (type, { bg, border, text }) =>
    `.block-${type} { background: ${bg}; border-left: 3pt solid ${border}; color: ${text}; }`,
  outlined: (type, { border }) =>
    `.block-${type} { border: 0.75pt solid ${border}; } .block-${type} > strong { color: ${border}; }`,
  bar: (type, { border }) =>
    `.block-${type} { border-left: 3pt solid ${border}; border-radius: 0; padding: 0 0 0 3.5mm; }
.block-${type} > strong { color: ${border}; }`,
};

function calloutsCss(callouts: TemplateBody['callouts']): string {
  return Object.entries(BLOCK_STYLES)
    .map(([type, style]) => CALLOUT_RULES[callouts](type as BlockType, style))
    .join('\n');
}

function flowCss({ flow }: TemplateBody): string {
  // A section's title and text introduce the step after them.
  const introduces = '.content-step { break-after: avoid; }';
  if (flow === 'flow') return introduces;
  const whole = `${introduces} .step { break-inside: avoid; }`;
  // A section's title shares the page with the first step under it.
  return flow === 'one-per-page'
    ? `${whole}
.step.top ~ .step.top { break-before: page; }
.content-step + .step.top.numbered { break-before: auto; }`
    : whole;
}
