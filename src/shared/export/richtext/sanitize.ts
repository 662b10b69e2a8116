import { linkedStep } from '../../stepLinks';
import { ALLOWED, type LinkResolver, linkTarget, wholeElements } from './allowed';
import { escapeHtml } from './entities';
import { tokenize, VOID } from './tokens';

interface Writing {
  text: (text: string) => string;
  link: (attrs: Record<string, string>) => string;
}

/** HTML that is safe to show: allowed elements without attributes, links only to safe addresses. */
export function sanitizeHtml(html: string, resolve?: LinkResolver): string {
  const link = (attrs: Record<string, string>) => {
    const href = linkTarget(attrs, resolve);
    return linkTag(href, href?.startsWith('#') ? '' : ' target="_blank" rel="noopener"');
  };
  return sanitize(html, { text: escapeHtml, link });
}

/**
 * The same for a text that is to be stored, in which links also lead to steps. It gets the form that the text editor writes:
 * who types a letter there and takes it back has changed nothing.
 */
export function sanitizeStored(html: string): string {
  const text = (text: string) => escapeHtml(text).replaceAll('&quot;', '"').replaceAll('\u00a0', '&nbsp;');
  const link = (attrs: Record<string, string>) =>
    linkTag(linkedStep(attrs.href ?? '') ? attrs.href! : linkTarget(attrs));
  return withoutLineFeeds(sanitize(html, { text, link }))
    .replace(/<li>(?!<p>)(.*?)(?=<(?:\/li|ul|ol)>)/g, '<li><p>$1</p>')
    .replace(/<(\/?)b>/g, '<$1strong>')
    .replace(/<(\/?)i>/g, '<$1em>')
    .replace(/<em><strong>([^<]*)<\/strong><\/em>/g, '<strong><em>$1</em></strong>')
    .replaceAll('</strong><strong>', '')
    .replaceAll('</em><em>', '');
}

/** They stand for a blank between words, and for nothing beside the ends of lines. */
function withoutLineFeeds(html: string): string {
  if (html.includes('<pre>')) return html;
  return html
    .replace(/\s*\n\s*/g, ' ')
    .replace(/(<br>|<\/?(?:p|li|ul|ol)>) /g, '$1')
    .replace(/ (?=<\/?(?:p|li|ul|ol)>)/g, '');
}

function sanitize(html: string, writing: Writing): string {
  return wholeElements(tokenize(html))
    .map((token) => {
      if (token.kind === 'text') return writing.text(token.text);
      if (!ALLOWED.has(token.tag)) return '';
      if (token.kind === 'close') return VOID.has(token.tag) ? '' : `</${token.tag}>`;
      return token.tag === 'a' ? writing.link(token.attrs) : `<${token.tag}>`;
    })
    .join('');
}

const linkTag = (href: string | null, attributes = '') =>
  href ? `<a href="${escapeHtml(href)}"${attributes}>` : '<a>';
