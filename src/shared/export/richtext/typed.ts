import { ALLOWED } from './allowed';
import { escapeHtml } from './entities';
import { tokenize } from './tokens';

/** Callouts are typed as plain text, and those of other sources hold rich text: the rich text of either. */
export function richFromTyped(text: string): string {
  // A typed text may mention "<b>", but hardly closes it.
  const isRich = tokenize(text).some(
    (token) =>
      (token.kind === 'close' && ALLOWED.has(token.tag)) || (token.kind === 'open' && token.tag === 'br'),
  );
  return isRich ? text : escapeHtml(text).replaceAll('\n', '<br>');
}
