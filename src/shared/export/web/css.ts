import { fontStack } from '../../brand';
import { inkOn, readableOn, safeAccent } from '../../colors';
import { BLOCK_STYLES } from '../callouts';
import { DIRECTION_CSS } from '../direction';
import type { ExportOptions } from '../options';
import { CODE_FONTS } from '../safeValues';
import { coverCss } from './cover';
import type { PageMode } from './steps';

const THEMES = {
  light: { fg: '#0f172a', muted: '#475569', bg: '#ffffff', line: '#e2e8f0', code: '#f1f5f9' },
  dark: { fg: '#e2e8f0', muted: '#94a3b8', bg: '#0b1220', line: '#1e293b', code: '#1e293b' },
};

/** The style sheet of a guide's web page. */
export function css(
  options: Pick<ExportOptions, 'accent' | 'font' | 'theme' | 'stepFlow' | 'landscape'>,
  mode: PageMode,
): string {
  const theme = mode === 'html' && options.theme === 'dark' ? 'dark' : 'light';
  const { fg, muted, bg, line, code } = THEMES[theme];
  const accent = safeAccent(options.accent);
  return `
:root {
  color-scheme: ${theme};
  --fg: ${fg}; --muted: ${muted}; --bg: ${bg}; --line: ${line}; --code: ${code};
  --accent: ${accent}; --on-accent: ${inkOn(accent)}; --link: ${readableOn(accent, bg)};
}
* { box-sizing: border-box; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
html { -webkit-text-size-adjust: 100%; text-size-adjust: 100%; }
body {
  margin: 0; background: var(--bg); color: var(--fg);
  font: 15px/1.6 ${fontStack(options.font)}; overflow-wrap: break-word;
}
${DIRECTION_CSS}
${textCss}
${contentsCss}
${stepsCss}
${calloutsCss(theme)}
${coverCss(accent, mode === 'pdf')}
${mode === 'pdf' ? printCss(options) : screenCss}`;
}

const textCss = `
h1 { font-size: 30px; line-height: 1.25; margin: 0 0 8px; }
a[href] { color: var(--link); }
li > p { margin: 2px 0; }
.meta { color: var(--muted); font-size: 13px; margin: 0; }
.intro { margin: 20px 0 28px; }
header:not(.cover) + :is(.toc, .step) { margin-top: 28px; }
.intro > p:first-child { margin-top: 0; }
code, pre { font-family: ${CODE_FONTS}; }
code { background: var(--code); padding: 1px 5px; border-radius: 4px; font-size: 0.92em; }
pre { background: var(--code); padding: 10px 12px; border-radius: 8px; overflow-x: auto; }
pre code { background: none; padding: 0; }
blockquote { border-inline-start: 3px solid var(--line); margin: 8px 0; padding-inline-start: 12px; color: var(--muted); }`;

const contentsCss = `
.toc { margin-bottom: 36px; padding: 20px 24px; border: 1px solid var(--line); border-radius: 12px; }
.toc h2 {
  margin: 0 0 10px; font-size: 14px; text-transform: uppercase; letter-spacing: 0.06em; color: var(--muted);
}
.toc ol { list-style: none; margin: 0; padding: 0; }
.toc li { margin: 3px 0; padding-inline-start: calc(var(--depth, 0) * 18px); }
.toc a[href] { display: flex; color: var(--fg); text-decoration: none; overflow-wrap: anywhere; }
.toc a[href]:hover { color: var(--link); }
.num {
  flex: none; min-width: 2.6em; padding-inline-end: 0.6em; color: var(--muted);
  font-variant-numeric: tabular-nums;
}`;

const stepsCss = `
.step { margin-bottom: 34px; margin-inline-start: calc(var(--depth, 0) * 28px); }
.step-head { display: flex; align-items: flex-start; gap: 12px; margin-bottom: 6px; }
.step-head h2, .step-head h3 { margin: 0; min-width: 0; font-size: 19px; line-height: 1.45; }
.step-head h3 { font-size: 16px; }
.content-step .step-head h2 { font-size: 22px; }
.badge {
  flex: none; min-width: 30px; height: 30px; padding: 0 8px; border-radius: 15px; text-align: center;
  background: var(--accent); color: var(--on-accent); font-size: 14px; font-weight: 600; line-height: 30px;
  font-variant-numeric: tabular-nums;
}
.check {
  appearance: none; flex: none; width: 18px; height: 18px; margin: 6px 0 0;
  border: 2px solid var(--muted); border-radius: 4px;
}
.check:checked { border-color: var(--accent); background: var(--accent); }
.check:checked::after {
  content: ''; display: block; width: 4px; height: 8px; margin: 0 auto; border: solid var(--on-accent);
  border-width: 0 2px 2px 0; transform: translateY(1px) rotate(45deg);
}
.body { margin-inline-start: 42px; }
.content-step .body { margin-inline-start: 0; }
.body p { margin: 6px 0; }
.body ul, .body ol { margin: 6px 0; padding-inline-start: 22px; }
.shot { margin: 12px 0 0; }
.shot img { display: block; max-width: 100%; height: auto; border: 1px solid var(--line); border-radius: 8px; }`;

function calloutsCss(theme: keyof typeof THEMES): string {
  const types = Object.entries(BLOCK_STYLES).map(([type, style]) => {
    const [bg, text] = theme === 'dark' ? [style.darkBg, style.darkText] : [style.bg, style.text];
    return `.block-${type} { background: ${bg}; border-color: ${style.border}; color: ${text}; }`;
  });
  return `
.block, .branches { margin: 10px 0; padding: 10px 14px; border-radius: 8px; font-size: 14px; }
.block { border-inline-start: 4px solid; }
.block > strong, .branches > strong { display: block; margin-bottom: 2px; }
.block p { margin: 2px 0; }
.block a[href] { color: inherit; }
${types.join('\n')}
.branches { margin: 12px 0; border: 1px solid var(--line); border-inline-start: 4px solid var(--accent); }
.branches ul { margin: 0; padding-inline-start: 18px; }`;
}

const screenCss = `
main { max-width: 860px; margin: 0 auto; padding: 48px 24px 80px; }
.shot img { cursor: zoom-in; }
.zoom {
  position: fixed; inset: 0; z-index: 10; display: flex; align-items: center; justify-content: center;
  padding: 24px; background: rgb(2 6 23 / 0.85); cursor: zoom-out;
}
.zoom img { max-width: 100%; max-height: 100%; border-radius: 6px; box-shadow: 0 12px 48px rgb(0 0 0 / 0.4); }
@media print {
  pre { white-space: pre-wrap; }
  .check { background: none !important; border-color: var(--muted) !important; }
  .check::after { display: none !important; }
}`;

function printCss({ stepFlow, landscape }: Pick<ExportOptions, 'stepFlow' | 'landscape'>): string {
  const flow =
    stepFlow === 'one-per-page'
      ? '.numbered ~ .numbered { break-before: page; }'
      : stepFlow === 'keep-together'
        ? '.step, .step-head { break-inside: avoid; } .step-head { break-after: avoid; }'
        : '';
  return `
.toc { break-after: page; }
.newpage { break-before: page; }
.shot { break-inside: avoid; }
.shot img { width: auto; max-height: ${landscape ? 150 : 200}mm; }
${flow}`;
}
