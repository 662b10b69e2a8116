import { BLOCK_STYLES } from '../export/callouts';
import type { ExportDocument } from '../export/document';
import { escapeHtml, htmlToBlocks } from '../export/richtext';
import type { BlockType } from '../records';
import { blocksToHtml } from './html';
import { type NinjaArticleStyle, normalizeNinjaArticleStyle } from './ninjaone';
import { type ContentOptions, type PieceWriter, stepPieces } from './pieces';

/** About the width of NinjaOne's editor column. */
const NINJA_IMAGE_WIDTH = 860;
const GAPS = { compact: 16, comfortable: 24, roomy: 32 };
const FRAME = 'border-width:1px;border-style:solid;border-color:#94a3b8;border-radius:6px';
const CODE = `font-family:monospace;white-space:pre-wrap;overflow-wrap:anywhere;padding:12px;${FRAME}`;

const colored = (html: string, color?: string) =>
  color ? `<span style="color:${color}">${html}</span>` : html;

/** The colour goes on every run of text, because NinjaOne drops inherited styles. */
export function ninjaText(html: string, gap = 12, color?: string): string {
  return blocksToHtml(htmlToBlocks(html))
    .replaceAll('<p>', `<p style="margin:0 0 ${gap}px${color ? `;color:${color}` : ''}">`)
    .replaceAll('<pre>', `<pre style="${CODE}">`)
    .replace(/(?<=>)[^<]+/g, (text) => (text.trim() ? colored(text, color) : text));
}

function callout(style: NinjaArticleStyle, type: BlockType, title: string, html: string): string {
  const { bg, border, text } = BLOCK_STYLES[type];
  const ink = type === 'dark' ? text : '#0f172a';
  const color = style.callouts === 'filled' ? ink : undefined;
  const fill = color ? `background-color:${bg};color:${color};` : '';
  const heading = `<p style="font-size:15px;margin:0 0 8px"><strong>${colored(escapeHtml(title), color)}</strong></p>`;
  return (
    `<div style="${fill}border-left:4px solid ${type === 'info' ? style.accent : border};border-radius:6px;padding:12px 16px;margin:16px 0">` +
    `${title && heading}${ninjaText(html, GAPS[style.spacing] / 2, color)}</div>`
  );
}

/** The article's HTML. NinjaOne keeps no style sheet, so every style is inline. */
export function toNinjaOne(
  doc: ExportDocument,
  src: (name: string) => string,
  options: ContentOptions & { articleStyle?: NinjaArticleStyle },
): string {
  const style = normalizeNinjaArticleStyle(options.articleStyle);
  const gap = GAPS[style.spacing];
  const write: PieceWriter<string> = {
    text: (html) => ninjaText(html, gap / 2),
    heading(level, text) {
      const size = style.headingSize - (level === 2 ? 0 : 3);
      return `<h${level} style="color:${style.accent};font-size:${size}px;margin:0 0 ${gap / 2}px">${escapeHtml(text)}</h${level}>`;
    },
    callout: (type, title, html) => callout(style, type, title, html),
    picture(name, { width }, { alt, title }) {
      const address = src(name);
      if (!address) return '';
      return `<p style="margin:16px 0"><img src="${escapeHtml(address)}" alt="${escapeHtml(alt || title)}" width="${Math.min(width, NINJA_IMAGE_WIDTH)}" style="width:100%;height:auto;${FRAME}" /></p>`;
    },
  };
  const pieces = doc.steps.map((step, at) => {
    const divided = style.dividers && step.depth === 0 && at > 0;
    const divider = divided ? `border-top:1px solid #94a3b8;padding-top:${gap}px;` : '';
    const indent = step.depth > 0 ? 'padding-left:20px;' : '';
    return `<div style="${divider}margin:0 0 ${gap}px;${indent}">${stepPieces(step, options.numbering, write).join('')}</div>`;
  });
  if (options.intro && doc.introHtml)
    pieces.unshift(`<div style="margin-bottom:${gap}px">${write.text(doc.introHtml)}</div>`);
  return `<div style="font-family:${style.font};font-size:${style.textSize}px;overflow-wrap:anywhere;box-sizing:border-box;width:100%">${pieces.join('\n')}</div>`;
}

/** A page that imitates NinjaOne's frame around the article's unchanged HTML. */
export function ninjaArticlePreview(html: string, title: string, theme: string): string {
  const colors = theme === 'dark' ? 'background:#141617;color:#f1f5f9' : 'background:#ffffff;color:#17212f';
  return `<!doctype html><html><head><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1"><title>NinjaOne article preview</title></head>
<body style="margin:0;${colors};font:14px system-ui">
<header style="padding:20px 24px;border-bottom:1px solid #94a3b8"><h1 style="font-size:22px;margin:0;overflow-wrap:anywhere">${escapeHtml(title || 'Untitled')}</h1></header>
<main data-ninja-article style="padding:24px">${html}</main></body></html>`;
}
