/**
 * The rich text of introductions, descriptions and callouts: a small subset of HTML. These functions
 * read it the same way in the core and in the pages, and none of them fails on malformed input.
 */
export { ALLOWED, DROP, type LinkResolver, safeHref } from './allowed';
export { htmlToBlocks, type RichBlock, type RichRun } from './blocks';
export { decodeEntities, ENTITIES, escapeHtml } from './entities';
export { escapeInline, htmlToMarkdown } from './markdown';
export { fillPlaceholders } from './placeholders';
export { htmlToText } from './plainText';
export { sanitizeHtml, sanitizeStored } from './sanitize';
export { type HtmlToken, tokenize, VOID } from './tokens';
export { richFromTyped } from './typed';
