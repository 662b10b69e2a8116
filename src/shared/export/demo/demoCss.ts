import { fontStack } from '../../brand';
import { inkOn, readableOn, safeAccent, withOpacity } from '../../colors';
import { DIRECTION_CSS } from '../direction';
import type { ExportOptions } from '../options';

const THEMES = {
  light: { page: '#eef1f6', panel: '#ffffff', text: '#0f172a', muted: '#64748b', line: '#dfe4ec' },
  dark: { page: '#0b1220', panel: '#111a2e', text: '#e2e8f0', muted: '#94a3b8', line: '#1e293b' },
};

export function demoCss(options: Pick<ExportOptions, 'accent' | 'theme' | 'font'>): string {
  const theme = options.theme === 'dark' ? 'dark' : 'light';
  const { page, panel, text, muted, line } = THEMES[theme];
  const accent = safeAccent(options.accent);
  return `
* { box-sizing: border-box; }
html, body, #app { height: 100%; margin: 0; overflow: hidden; }
body { background: ${page}; color: ${text}; color-scheme: ${theme}; font: 15px/1.55 ${fontStack(options.font)}; overflow-wrap: anywhere; }
#app { display: flex; flex-direction: column; }
a[href] { color: ${readableOn(accent, panel)}; }
.block a[href] { color: inherit; }
${DIRECTION_CSS}
h2 > span, #title, .choices button { unicode-bidi: plaintext; }
p, ul, ol, pre { margin: 6px 0; }
pre { white-space: pre-wrap; }
button { flex: none; padding: 7px 14px; border: 1px solid ${line}; border-radius: 8px; background: ${panel}; color: inherit; font: inherit; cursor: pointer; }
button:hover { border-color: ${muted}; }
button.primary { border-color: ${accent}; background: ${accent}; color: ${inkOn(accent)}; font-weight: 600; }
button:disabled { opacity: 0.4; }
button:focus-visible { outline: 2px solid ${accent}; outline-offset: 2px; }
.bar { display: flex; gap: 14px; align-items: center; padding: 10px 18px; border-bottom: 1px solid ${line}; background: ${panel}; }
#title { flex: 1; min-width: 0; overflow: hidden; font-weight: 600; text-overflow: ellipsis; white-space: nowrap; }
.progress { flex: 0 1 min(320px, 30vw); height: 6px; overflow: hidden; border-radius: 3px; background: ${line}; }
#fill { width: 0; height: 100%; background: ${accent}; transition: width 0.3s; }
.count { min-width: 56px; color: ${muted}; font-size: 13px; font-variant-numeric: tabular-nums; text-align: right; white-space: nowrap; }
.stage { position: relative; display: flex; flex: 1; align-items: center; justify-content: center; min-height: 0; padding: 24px; }
.frame { position: relative; flex: none; border-radius: 8px; background: #fff; box-shadow: 0 12px 40px rgba(15, 23, 42, 0.25); }
.frame img { display: block; width: 100%; height: 100%; border-radius: 8px; user-select: none; }
.hot { position: absolute; border-radius: 10px; outline: 3px solid ${accent}; outline-offset: 2px; background: ${withOpacity(accent, 0.12)}; cursor: pointer; }
.hot:focus-visible { box-shadow: 0 0 0 8px #fff, 0 0 0 10px #0f172a; }
.hot::before, .hot::after { content: ""; position: absolute; inset: -6px; border: 3px solid ${accent}; border-radius: 14px; opacity: 0; pointer-events: none; animation: pulse 1.6s ease-out infinite; }
.hot::after { animation-delay: 0.8s; }
.tip, .card { border: 1px solid ${line}; background: ${panel}; box-shadow: 0 10px 30px rgba(15, 23, 42, 0.2); }
.tip { position: absolute; z-index: 1; width: min(340px, 80vw); padding: 14px 16px 12px; border-radius: 12px; }
.tip > h2, .card > h2 { display: flex; gap: 8px; align-items: flex-start; margin: 0 0 6px; font-size: 16px; line-height: 1.4; }
.tip > h2:empty, .card > h2:empty { display: none; }
.num { flex: none; min-width: 22px; height: 22px; padding: 0 6px; border-radius: 11px; background: ${accent}; color: ${inkOn(accent)}; font-size: 12px; line-height: 22px; text-align: center; }
.tip > .body { max-height: 38vh; overflow: auto; color: ${muted}; font-size: 14px; }
.row { display: flex; gap: 6px; align-items: center; margin-top: 10px; }
.hint { flex: 1; color: ${muted}; font-size: 12px; }
.muted { color: ${muted}; }
.nudge { animation: nudge 0.4s; }
.card { width: 100%; max-width: 640px; max-height: 100%; padding: 32px 36px; overflow: auto; border-radius: 16px; }
.card:focus { outline: 0; }
.card > h1 { margin: 0 0 10px; font-size: 28px; line-height: 1.25; }
.card > h2 { font-size: 22px; }
.card .num { margin-top: 4px; }
.actions { display: flex; gap: 10px; margin-top: 22px; }
.choices { display: flex; flex-direction: column; gap: 6px; margin-top: 10px; }
.choices button { text-align: start; }
.block { margin: 8px 0; padding: 8px 12px; border-inline-start: 4px solid; border-radius: 8px; font-size: 13px; }
.block > strong:first-child { display: block; }
.block p { margin: 2px 0; }
@keyframes pulse { from { opacity: 0.9; transform: scale(1); } to { opacity: 0; transform: scale(1.35); } }
@keyframes nudge { 25% { transform: translateX(-6px); } 75% { transform: translateX(6px); } }
@media (max-width: 640px) { .stage { padding: 10px; } .progress { display: none; } }
`;
}
