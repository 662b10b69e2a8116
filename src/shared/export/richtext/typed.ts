import { escapeHtml } from './entities';

/** From its first to its last letter in paragraphs, lists or the like, as nobody types. */
const RICH = /^\s*<(?:p|[uo]l|pre|blockquote|h[1-4])[\s>].*<\/(?:p|[uo]l|pre|blockquote|h[1-4])>\s*$/is;

/** Callouts are typed as plain text, which may mention tags, and those of other sources hold rich text. */
export function richFromTyped(text: string): string {
  return RICH.test(text) ? text : escapeHtml(text).replaceAll('\n', '<br>');
}
