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
    /\.(?=\.\.)|\((?=tm\))/, // ellipsis and trade mark signs
    /(?<=\b(?:0[\d.,]+|[1-9][\d.,]*))x(?=\d[\d.,]*\b)/, // times signs, in "1920x1080" but not in "0x80070005"
    /(?<!\S)(?:[:;](?=\S)|8(?=-?[)O]))/, // smileys
  ]
    .map(({ source }) => source)
    .join('|'),
  'g',
);

/** An address that is a line or a paragraph of its own, which WordPress replaces by a card of that page. */
const LONE_ADDRESS = /(?<=^\s*|<p>\s*)https?:\/\/[^\s<>"]+(?=\s*$|\s*<\/p>)/gim;

const entity = (character: string) => `&#${character.charCodeAt(0)};`;
const withoutShortcodes = (html: string) => html.replace(/[[\]]/g, entity);

/** WordPress takes a title as HTML. */
export const wordpressTitle = (title: string) => escapeHtml(title).replace(REWRITTEN, entity);

/**
 * The search of WordPress looks through what is stored, where entities hide the words. It finds those of comments, so
 * they hold none but the text's own. The quotes keep text that begins with "wp:" from being read as a block.
 */
const forSearch = (text: string) =>
  text.search(REWRITTEN) < 0 ? '' : `<!-- "${withoutShortcodes(text).replace(/\s+/g, ' ')}" -->`;

/** Keeps the text of the HTML as it was typed. Shortcodes run inside attributes too. */
function verbatim(html: string): string {
  return html
    .replace(/<[^>]*>|[^<]+/g, (part) =>
      part[0] === '<' ? withoutShortcodes(part) : part.replace(REWRITTEN, entity) + forSearch(part),
    )
    .replace(LONE_ADDRESS, '$&<!-- -->');
}

/** Many themes let a long line of code make the page wider than the screen. */
const WRAPPED = '<pre style="white-space:pre-wrap;overflow-wrap:anywhere">';

const text = (html: string) => blocksToHtml(htmlToBlocks(html)).replaceAll('<pre>', WRAPPED);

export function toWordpress(
  doc: ExportDocument,
  src: (name: string) => string,
  options: ContentOptions & { title?: string },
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
  const title = forSearch(escapeHtml(options.title ?? ''));
  // Between the pieces, a comment would become an empty paragraph.
  return verbatim(pieces.filter(Boolean).join('\n')).replace('>', () => `>${title}`);
}
