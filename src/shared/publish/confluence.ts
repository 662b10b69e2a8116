import type { ExportDocument } from '../export/document';
import { escapeHtml, htmlToBlocks } from '../export/richtext';
import type { BlockType } from '../records';
import { xmlText } from '../xmlText';
import { blocksToHtml, headingHtml } from './html';
import { type ContentOptions, documentPieces } from './pieces';

const CONFLUENCE_MACRO: Record<BlockType, string> = {
  info: 'info',
  warning: 'note',
  success: 'tip',
  error: 'warning',
  dark: 'panel',
};

const text = (html: string) => blocksToHtml(htmlToBlocks(html), true);

/** The page body in Confluence's storage format, which must be well-formed XML. */
export function toConfluence(doc: ExportDocument, options: ContentOptions): string {
  const pieces = documentPieces(doc, options, {
    text,
    heading: headingHtml,
    callout: (type, title, html) =>
      `<ac:structured-macro ac:name="${CONFLUENCE_MACRO[type]}">` +
      (title && `<ac:parameter ac:name="title">${escapeHtml(title)}</ac:parameter>`) +
      `<ac:rich-text-body>${text(html)}</ac:rich-text-body></ac:structured-macro>`,
    picture: (name, { width }) =>
      `<p><ac:image ac:width="${Math.min(width, 900)}"><ri:attachment ri:filename="${escapeHtml(name)}" /></ac:image></p>`,
  });
  return xmlText(pieces.filter(Boolean).join('\n'));
}
