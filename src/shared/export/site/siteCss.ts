import { BLOCK_STYLES } from '../callouts';
import { DIRECTION_CSS } from '../direction';
import { CODE_FONTS } from '../safeValues';

export const PAGE_COLORS = { light: '#ffffff', dark: '#0b1220', darkCard: '#111a2e' };
/** Of the accent, in the background of what is current. */
export const ACCENT_SHARE = 0.1;

const base = `:root {
  color-scheme: light;
  --fg: #0f172a; --muted: #64748b; --bg: ${PAGE_COLORS.light}; --soft: #f8fafc; --line: #e2e8f0; --card: #ffffff;
  --link: var(--link-light);
  --accent-soft: color-mix(in srgb, var(--accent) ${ACCENT_SHARE * 100}%, transparent);
}
:root[data-theme="dark"] {
  color-scheme: dark;
  --fg: #e2e8f0; --muted: #94a3b8; --bg: ${PAGE_COLORS.dark}; --soft: #0f1729; --line: #1e293b; --card: ${PAGE_COLORS.darkCard};
  --link: var(--link-dark);
}
* { box-sizing: border-box; }
html { scroll-padding-top: 76px; -webkit-text-size-adjust: 100%; text-size-adjust: 100%; }
body {
  display: flex; flex-direction: column; min-height: 100vh; margin: 0; background: var(--bg); color: var(--fg);
  font: 15px/1.65 var(--font, 'Segoe UI', system-ui, sans-serif); overflow-wrap: anywhere;
}
button, input { color: inherit; font: inherit; }
button { cursor: pointer; }
/* A link without an address led to a step that is not shown. */
a:where([href]) { color: var(--link); text-decoration: none; }
a:where([href]):hover { text-decoration: underline; }
:focus-visible { outline: 2px solid var(--link); outline-offset: 2px; }
h1 { margin: 0 0 8px; font-size: 30px; line-height: 1.25; letter-spacing: -0.01em; }
code, pre { font-family: ${CODE_FONTS}; }
code, pre { border: 1px solid var(--line); border-radius: 5px; background: var(--soft); color: var(--fg); }
code { padding: 1px 5px; font-size: 0.9em; }
pre { padding: 10px 12px; white-space: pre-wrap; }
pre code { padding: 0; border: 0; }
blockquote { margin: 8px 0; padding-inline-start: 12px; border-inline-start: 3px solid var(--line); color: var(--muted); }
li > p { margin: 2px 0; }
${DIRECTION_CSS}
:is(.tree, .crumbs, .pager, .cat) a, .cat-title, .g-title, .step-title span, .toc span, .results div { unicode-bidi: plaintext; }
.skip {
  position: fixed; top: 8px; left: -9999px; z-index: 30; padding: 8px 14px; border-radius: 8px;
  background: var(--accent); color: var(--on-accent);
}
.skip:focus { left: 8px; }
.foot { padding: 24px; border-top: 1px solid var(--line); color: var(--muted); font-size: 13px; text-align: center; }`;

const header = `
.top {
  position: sticky; top: 0; z-index: 10; display: flex; flex: none; align-items: center; gap: 12px; height: 60px;
  padding: 0 24px; border-bottom: 1px solid var(--line); background: color-mix(in srgb, var(--bg) 92%, transparent);
  -webkit-backdrop-filter: blur(8px); backdrop-filter: blur(8px);
}
.brand {
  display: flex; align-items: center; gap: 10px; min-width: 0; color: var(--fg); font-size: 16px; font-weight: 700;
  white-space: nowrap;
}
.brand img { height: 30px; min-width: 0; object-fit: contain; }
[data-theme="dark"] .plate { border-radius: 1px; background: #ffffff; box-shadow: 0 0 0 4px #ffffff; }
.brand span { overflow: hidden; text-overflow: ellipsis; }
.search { position: relative; flex: 1; min-width: 150px; max-width: 520px; margin-left: auto; }
.search input, .big-search {
  width: 100%; padding: 6px 12px; border: 1px solid var(--line); border-radius: 8px; background: var(--soft);
  appearance: none;
}
.search input:focus, .big-search:focus { border-color: var(--link); outline: 0; box-shadow: 0 0 0 3px var(--accent-soft); }
::placeholder { color: var(--muted); opacity: 1; }
.results {
  position: absolute; top: calc(100% + 6px); right: 0; left: 0; max-height: min(420px, 100vh - 70px); padding: 6px;
  overflow-y: auto; border: 1px solid var(--line); border-radius: 12px; background: var(--card);
  box-shadow: 0 20px 48px rgb(2 6 23 / 0.18);
}
.results a, .r-none { display: block; padding: 8px 10px; border-radius: 8px; color: var(--fg); line-height: 1.45; }
.results a:hover, .results a.active { background: var(--accent-soft); text-decoration: none; }
.r-title { font-weight: 700; }
.r-step, .r-cat, .r-none { color: var(--muted); font-size: 13px; }
.r-step::before { content: '\\2192  '; }
.theme, .menu {
  flex: none; width: 38px; height: 38px; padding: 0; border: 1px solid var(--line); border-radius: 8px;
  background: var(--card); line-height: 1;
}
.theme:hover, .menu:hover { background: var(--soft); }
.menu { display: none; }`;

const columns = `
.shell {
  display: grid; flex: 1; grid-template-columns: 260px minmax(0, 1fr) 220px; align-content: start; gap: 0 32px;
  width: 100%; max-width: 1360px; margin: 0 auto; padding: 0 24px;
}
main { padding: 28px 0 64px; }
.side, .toc {
  position: sticky; top: 60px; align-self: start; max-height: calc(100vh - 60px); padding: 24px 4px;
  overflow-y: auto; font-size: 14px; line-height: 1.45;
}
.tree, .tree ul, .toc ol, .cats, .cat ul, .guide-list { margin: 0; padding: 0; list-style: none; }
.tree ul { margin: 2px 0 6px 10px; padding-left: 8px; border-left: 1px solid var(--line); }
.tree a { display: block; padding: 6px 10px; border-radius: 6px; color: var(--muted); }
.tree a:hover, .tree summary:hover { background: var(--soft); color: var(--fg); text-decoration: none; }
.nav-cat { position: relative; }
.tree .nav-cat-link { margin-right: 30px; color: var(--fg); font-weight: 700; }
.tree a[aria-current] { background: var(--accent-soft); color: var(--link); font-weight: 700; }
.tree summary {
  position: absolute; top: 2px; right: 0; display: grid; place-items: center; width: 28px; height: 28px;
  border-radius: 6px; color: var(--muted); list-style: none; cursor: pointer;
}
.tree summary::-webkit-details-marker { display: none; }
.tree summary::before { content: ''; width: 7px; height: 7px; border: solid; border-width: 0 2px 2px 0; rotate: -45deg; }
.tree [open] > summary::before { rotate: 45deg; }
.toc-title, .section-title {
  margin: 6px 0 10px; color: var(--muted); font-size: 12px; font-weight: 700; letter-spacing: 0.06em;
  text-transform: uppercase;
}
.toc ol { border-left: 1px solid var(--line); font-size: 13px; }
.toc a { display: flex; margin-left: -1px; padding: 4px 0 4px 12px; border-left: 2px solid transparent; color: var(--fg); }
.toc .sub a { padding-left: 24px; }
.toc span:not(:last-child) { flex: none; min-width: 22px; padding-right: 6px; color: var(--muted); }
.toc a.on { border-color: var(--link); color: var(--link); }`;

const overviews = `
.hero { padding: 36px 0 12px; text-align: center; }
.hero h1 { font-size: 40px; }
.hero p { margin: 0; color: var(--muted); font-size: 18px; }
.big-search { max-width: 560px; margin-top: 24px; padding: 12px 18px; border-radius: 12px; font-size: 17px; }
.section-title { margin: 36px 0 12px; }
.cats { display: grid; grid-template-columns: repeat(auto-fill, minmax(240px, 1fr)); gap: 14px; }
h1 + .cats, h1 + .guide-list, .cats + .guide-list { margin-top: 20px; }
.cat, .guide-list a, .pager a { border: 1px solid var(--line); border-radius: 10px; background: var(--card); color: var(--fg); }
.cat:hover, .guide-list a:hover, .pager a:hover { border-color: var(--accent); text-decoration: none; }
.cat-head, .guide-list a { display: flex; align-items: baseline; justify-content: space-between; gap: 16px; padding: 12px 16px; color: var(--fg); }
.cat-head:hover { color: var(--link); text-decoration: none; }
.cat-title { font-size: 16px; font-weight: 700; }
.cat-count, .g-meta { flex: none; color: var(--muted); font-size: 13px; white-space: nowrap; }
.cat ul { padding: 0 16px 12px; font-size: 14px; line-height: 1.45; }
.cat ul a { display: block; padding: 3px 0; }
.sub-topic, .g-title { font-weight: 600; }
.guide-list { display: grid; gap: 8px; }`;

const calloutColors = Object.entries(BLOCK_STYLES).map(([type, { bg, border, text, darkBg, darkText }]) => {
  const light = `.callout-${type} { border-color: ${border}; background: ${bg}; color: ${text}; }`;
  if (type === 'dark') return light;
  return `${light}\n@media screen { [data-theme="dark"] .callout-${type} { background: ${darkBg}; color: ${darkText}; } }`;
});

const guide = `
.crumbs { display: flex; flex-wrap: wrap; gap: 0 8px; margin-bottom: 12px; color: var(--muted); font-size: 13px; }
.crumbs a { color: inherit; }
.meta { margin: 0; color: var(--muted); font-size: 14px; }
.actions { display: flex; flex-wrap: wrap; gap: 8px; margin: 16px 0 24px; }
.button {
  padding: 6px 14px; border: 1px solid var(--line); border-radius: 8px; background: var(--card); color: var(--fg);
  font-size: 14px; font-weight: 600;
}
.button:hover { border-color: var(--accent); text-decoration: none; }
.button.primary { border-color: var(--accent); background: var(--accent); color: var(--on-accent); }
.step { margin-top: 36px; }
.step.sub { margin-top: 24px; margin-inline-start: 28px; }
.step > span { display: block; }
.step-title { display: flex; align-items: flex-start; gap: 12px; margin: 0 0 6px; font-size: 20px; line-height: 30px; }
h3.step-title { font-size: 17px; }
.badge {
  flex: none; min-width: 30px; height: 30px; padding: 0 8px; border-radius: 15px; background: var(--accent);
  color: var(--on-accent); font-size: 14px; font-weight: 700; text-align: center; print-color-adjust: exact;
}
.step-body { margin-inline-start: 42px; }
.content .step-body { margin-inline-start: 0; }
.step-body > p { margin: 6px 0; }
.shot { margin: 12px 0; }
.shot img {
  display: block; max-width: 100%; height: auto; border: 1px solid var(--line); border-radius: 10px;
  box-shadow: 0 2px 8px rgb(2 6 23 / 0.06); cursor: zoom-in;
}
.callout, .branches { margin: 12px 0; padding: 10px 14px; border-radius: 8px; font-size: 14px; }
.callout { border-inline-start: 4px solid; }
.callout > strong:first-child, .branches > strong { display: block; }
.callout p { margin: 2px 0; }
.callout a[href] { color: inherit; text-decoration: underline; }
${calloutColors.join('\n')}
.branches { border: 1px solid var(--line); border-inline-start: 4px solid var(--accent); }
.branches ul { margin: 2px 0 0; padding-inline-start: 18px; }
.pager { display: flex; justify-content: space-between; margin-top: 48px; padding-top: 24px; border-top: 1px solid var(--line); }
.pager a { max-width: 48%; padding: 10px 16px; font-weight: 600; line-height: 1.45; }
.pager .next { text-align: right; }
.pager small { display: block; color: var(--muted); font-weight: 400; }
.zoom {
  position: fixed; inset: 0; z-index: 20; display: flex; align-items: center; justify-content: center; padding: 24px;
  background: rgb(2 6 23 / 0.85); cursor: zoom-out;
}
.zoom img { max-width: 100%; max-height: 100%; border-radius: 6px; }`;

// On a phone the brand's name is clipped, not removed: it still names the link for screen readers.
const media = `
@media (max-width: 1100px) {
  .shell { grid-template-columns: 240px minmax(0, 1fr); }
  .toc { display: none; }
}
@media (max-width: 760px) {
  .top { gap: 8px; padding: 0 16px; }
  .shell { grid-template-columns: minmax(0, 1fr); padding: 0 16px; }
  .side { position: static; display: none; max-height: none; padding: 12px 4px; border-bottom: 1px solid var(--line); }
  .nav-open .side, .menu { display: block; }
  .brand span { position: absolute; width: 1px; height: 1px; clip-path: inset(50%); }
  .step-body { margin-inline-start: 0; }
  .step.sub { margin-inline-start: 12px; }
  .hero h1 { font-size: 28px; }
  .guide-list a { flex-wrap: wrap; gap: 0 16px; }
  .zoom { padding: 8px; }
}
@media print {
  :root[data-theme="dark"] { color-scheme: light; --fg: #0f172a; --muted: #64748b; --bg: #ffffff; --soft: #f8fafc; --line: #e2e8f0; --link: var(--link-light); }
  body, .shell { display: block; min-height: 0; }
  main { padding-bottom: 0; }
  .skip, .top, .side, .nav-open .side, .toc, .pager, .foot, .actions { display: none; }
  .callout { print-color-adjust: exact; }
  .shot img { box-shadow: none; }
  .step { break-inside: avoid; }
}
`;

/** The same for every site: each page's head sets the accent, what is readable with it, and the font. */
export const SITE_CSS = base + header + columns + overviews + guide + media;
