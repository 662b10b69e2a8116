import { BLOCK_STYLES } from '../export/callouts';
import type { ExportDocument } from '../export/document';
import { escapeHtml, htmlToBlocks } from '../export/richtext';
import { blocksToHtml, headingHtml } from './html';
import { type ContentOptions, documentPieces } from './pieces';

/** What WordPress rewrites when it shows a page, though not when it is a numeric entity. */
const REWRITTEN = new RegExp(
  [
    /[[\]]/, // shortcodes
    /['`]/, // curly quotes
    /-(?=-)|(?<=-)-|(?<!\S)-(?!\S)/, // dashes
    /\.(?=\.\.)|(?<=\d)x(?=\d)|\((?=tm\))/, // ellipsis, times and trade mark signs
    /(?<!\S)(?:[:;](?=\S)|8(?=-?[)O]))/, // smileys
  ]
    .map(({ source }) => source)
    .join('|'),
  'g',
);

const entity = (character: string) => `&#${character.charCodeAt(0)};`;

/** Keeps the text of the HTML as it was typed. Shortcodes run inside attributes too. */
function verbatim(html: string): string {
  return html.replace(/<[^>]*>|[^<]+/g, (part) =>
    part.replace(part[0] === '<' ? /[[\]]/g : REWRITTEN, entity),
  );
}

/** WordPress takes a title as HTML. */
export const wordpressTitle = (title: string) => verbatim(escapeHtml(title));

const text = (html: string) => blocksToHtml(htmlToBlocks(html));

export function toWordpress(
  doc: ExportDocument,
  src: (name: string) => string,
  options: ContentOptions,
): string {
  const pieces = documentPieces(doc, options, {
    text,
    heading: headingHtml,
    callout(type, title, html) {
      const { bg, border, text: color } = BLOCK_STYLES[type];
      const style = `background:${bg};border-left:4px solid ${border};color:${color};padding:10px 14px;margin:12px 0;border-radius:6px`;
      // The theme's link colour is chosen for its own background, and can vanish on this one.
      const body = text(html).replaceAll('<a ', '<a style="color:inherit" ');
      return `<div style="${style}">${title && `<strong>${escapeHtml(title)}</strong>`}${body}</div>`;
    },
    picture: (name, { width, height }, { title }) =>
      `<figure><img src="${escapeHtml(src(name))}" alt="${escapeHtml(title)}" width="${width}" height="${height}" style="max-width:100%;height:auto" /></figure>`,
  });
  return verbatim(pieces.filter(Boolean).join('\n'));
}
