import { ALLOWED } from './allowed';
import { escapeHtml } from './entities';
import { tokenize } from './tokens';

/** Callouts are typed as plain text, and those of other sources hold rich text: the rich text of either. */
export function richFromTyped(text: string): string {
  const isRich = tokenize(text).some((token) => token.kind !== 'text' && ALLOWED.has(token.tag));
  return isRich ? text : escapeHtml(text).replaceAll('\n', '<br>');
}
