import { linkedStep } from '../../stepLinks';
import { ALLOWED, type LinkResolver, linkTarget, wholeElements } from './allowed';
import { escapeHtml } from './entities';
import { tokenize, VOID } from './tokens';

/** HTML that is safe to show: allowed elements without attributes, links only to safe addresses. */
export function sanitizeHtml(html: string, resolve?: LinkResolver): string {
  return sanitize(html, (attrs) => linkTarget(attrs, resolve));
}

/** The same for a text that is stored, in which links also lead to steps. */
export function sanitizeStored(html: string): string {
  return sanitize(html, (attrs) => (linkedStep(attrs.href ?? '') ? attrs.href! : linkTarget(attrs)));
}

function sanitize(html: string, target: (attrs: Record<string, string>) => string | null): string {
  return wholeElements(tokenize(html))
    .map((token) => {
      if (token.kind === 'text') return escapeHtml(token.text);
      if (!ALLOWED.has(token.tag)) return '';
      if (token.kind === 'close') return VOID.has(token.tag) ? '' : `</${token.tag}>`;
      return token.tag === 'a' ? linkTag(target(token.attrs)) : `<${token.tag}>`;
    })
    .join('');
}

function linkTag(href: string | null): string {
  if (!href) return '<a>';
  const newWindow = href.startsWith('#') || linkedStep(href) ? '' : ' target="_blank" rel="noopener"';
  return `<a href="${escapeHtml(href)}"${newWindow}>`;
}
