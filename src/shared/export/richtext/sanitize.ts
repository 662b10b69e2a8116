import { ALLOWED, type LinkResolver, linkTarget, withoutDropped } from './allowed';
import { escapeHtml } from './entities';
import { tokenize, VOID } from './tokens';

/** HTML that is safe to show: allowed elements without attributes, links only to safe addresses. */
export function sanitizeHtml(html: string, resolve?: LinkResolver): string {
  return withoutDropped(tokenize(html))
    .map((token) => {
      if (token.kind === 'text') return escapeHtml(token.text);
      if (!ALLOWED.has(token.tag)) return '';
      if (token.kind === 'close') return VOID.has(token.tag) ? '' : `</${token.tag}>`;
      return token.tag === 'a' ? linkTag(linkTarget(token.attrs, resolve)) : `<${token.tag}>`;
    })
    .join('');
}

function linkTag(href: string | null): string {
  if (!href) return '<a>';
  const newWindow = href.startsWith('#') ? '' : ' target="_blank" rel="noopener"';
  return `<a href="${escapeHtml(href)}"${newWindow}>`;
}
