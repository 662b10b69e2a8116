import { DEFAULT_ACCENT, readableOn, WHITE, withOpacity } from '../../colors';
import { DIRECTION_CSS } from '../direction';
import { CODE_FONTS, lookCss, safeColor } from '../safeValues';
import type { DocumentTemplate, TemplateBody } from '../template';
import { pageMm } from '../template/parts';
import { stepsCss } from './stepsCss';

/** The style sheet of the printed pages. Sizes are in points and millimetres. */
export function bodyCss(design: DocumentTemplate): string {
  const { body, page } = design;
  const accent = safeColor(body.accent, DEFAULT_ACCENT);
  const paper = safeColor(page.background, WHITE);
  return [
    DIRECTION_CSS,
    pageCss(body, accent, paper),
    tablesCss(accent, pageMm(page).width - page.margins.left - page.margins.right),
    contentsCss,
    stepsCss(design, accent, readableOn(accent, paper)),
    body.flow === 'flow' ? '' : '.step { break-inside: avoid; }',
  ].join('\n');
}

function pageCss({ title, heading, text, dividers }: TemplateBody, accent: string, paper: string) {
  const rule = dividers ? `border-bottom: 0.75pt solid ${accent}; padding-bottom: 1.5mm;` : '';
  return `
* { box-sizing: border-box; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
body { margin: 0; ${lookCss(text)}; line-height: 1.5; overflow-wrap: break-word; }
a[href] { color: ${readableOn(accent, paper)}; }
p { margin: 0 0 2mm; }
h1, h2, h3, h4 { break-after: avoid; break-inside: avoid; }
.block { break-inside: avoid; }
h1 { ${lookCss(title)}; line-height: 1.2; margin: 0 0 2mm; }
.meta { color: #64748b; font-size: ${Math.max(7, text.size - 1.5)}pt; margin: 0 0 8mm; }
.sec { margin-bottom: 7mm; }
.sec > h2 { ${lookCss(heading)}; line-height: 1.25; margin: 0 0 3mm; ${rule} }
.sec ul, .sec ol, .step-body ul, .step-body ol { margin: 0 0 2mm; padding-inline-start: 6mm; }
li { margin-bottom: 1mm; }
li > p { margin: 0; }
.newpage { break-before: page; }
code { background: #f1f5f9; padding: 0 1mm; border-radius: 1mm; font-family: ${CODE_FONTS}; font-size: 0.92em; }
pre { background: #f1f5f9; padding: 2.5mm 3mm; border-radius: 1.5mm; white-space: pre-wrap; margin: 0 0 2mm; }
pre code { background: none; padding: 0; }
blockquote { border-inline-start: 2pt solid #cbd5e1; margin: 2mm 0; padding-inline-start: 3mm; color: #475569; }`;
}

function tablesCss(accent: string, width: number): string {
  return `
.grid { width: 100%; border-collapse: collapse; margin: 1mm 0 2mm; }
.grid th, .grid td { border: 0.75pt solid #94a3b8; padding: 1.6mm 2.4mm; text-align: start; vertical-align: top; }
.grid th { background: ${withOpacity(accent, 0.08)}; font-weight: 600; }
.grid tr { break-inside: avoid; }
.kv th { width: 34%; }
.sign td { height: 13mm; }
.sign th { width: 25%; }
/* Long texts would leave dates, authors and signatures no room to stand on one line. */
#sec-revisions td:last-child, .sign td { max-width: ${(width / 3).toFixed(1)}mm; }
/* No row or two of a table alone on a page. */
.grid tr:is(:nth-child(2), :nth-last-child(-n + 2)) { break-before: avoid; }
#sec-signoff { break-inside: avoid; }`;
}

const contentsCss = `
.toc ol { list-style: none; margin: 0; padding: 0; }
.toc li { margin-bottom: 1.2mm; break-inside: avoid; }
.toc a { display: flex; align-items: last baseline; gap: 2mm; color: inherit; text-decoration: none; }
.toc-title { display: flex; flex: none; max-width: 85%; overflow-wrap: anywhere; }
.toc-section .toc-title { font-weight: 600; }
.toc-num { flex: none; min-width: 2.4em; padding-inline-end: 0.4em; color: #64748b; font-variant-numeric: tabular-nums; }
.toc-leader { flex: 1; border-bottom: 0.75pt dotted #94a3b8; transform: translateY(-1mm); }
.toc-page { min-width: 5mm; text-align: end; font-variant-numeric: tabular-nums; }`;
