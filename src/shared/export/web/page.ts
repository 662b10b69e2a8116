import { followText } from '../direction';
import type { ExportDocument } from '../document';
import type { ExportOptions } from '../options';
import type { PlaceholderTable } from '../placeholderValues';
import { escapeHtml } from '../richtext';
import { stepCountText } from '../stepTexts';
import { coverContent, coverHtml } from './cover';
import { css } from './css';
import { type StepInput, stepHtml } from './steps';
import { ZOOM_SCRIPT, ZOOM_SCRIPT_HASH } from './zoom';

interface PageInput extends StepInput {
  doc: ExportDocument;
  options: ExportOptions;
  values?: PlaceholderTable;
}

/** The guide as one web page that needs no other file. */
export function renderHtml(input: PageInput): string {
  const { doc, options, mode } = input;
  const steps = doc.steps.map((step) => stepHtml(step, input)).join('\n');
  const content = [head(input), contents(input), steps].filter(Boolean).join('\n');
  const script = mode === 'html' ? `<script>${ZOOM_SCRIPT}</script>\n` : '';
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="generator" content="Dovra">
${mode === 'html' ? policy : ''}<title>${escapeHtml(doc.title)}</title>
<style>${css(options, mode)}
</style>
</head>
<body>
<main>
${withReachableCode(followText(content))}
</main>
${script}</body>
</html>
`;
}

/** Code that is too wide scrolls, which the keyboard must be able to do as well. */
function withReachableCode(html: string): string {
  return html.replaceAll('<pre>', '<pre tabindex="0">');
}

/** Nothing is fetched from anywhere, and no script runs but the page's own. */
const policy = `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; style-src 'unsafe-inline'; script-src '${ZOOM_SCRIPT_HASH}'">
`;

function head({ doc, options, mode, values = {} }: PageInput): string {
  const intro = options.includeIntro && doc.introText ? `<div class="intro">${doc.introHtml}</div>` : '';
  if (!options.coverPage) {
    const meta = `${escapeHtml(doc.date)} · ${stepCountText(doc)}`;
    return `<header><h1>${escapeHtml(doc.title)}</h1><p class="meta">${meta}</p></header>\n${intro}`;
  }
  const content = coverContent(doc, options.cover, values);
  return mode === 'pdf' ? coverHtml(content, intro) : `${coverHtml(content, '')}\n${intro}`;
}

function contents({ doc, options }: PageInput): string {
  if (!options.toc || doc.steps.length < 2) return '';
  const entries = doc.steps
    .filter((step) => step.title || step.number)
    .map(({ id, number, title, depth }) => {
      const shownNumber = options.numbering && number ? `<span class="num">${number}</span>` : '';
      const indent = depth > 0 ? ` style="--depth: ${Math.min(depth, 4)}"` : '';
      return (
        `<li${indent}><a href="#step-${escapeHtml(id)}">${shownNumber}` +
        `<bdi>${escapeHtml(title || 'Untitled step')}</bdi></a></li>`
      );
    });
  return `<nav class="toc" aria-label="Contents"><h2>Contents</h2><ol>${entries.join('\n')}</ol></nav>`;
}
