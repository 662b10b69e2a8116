import { tokenize } from './tokens';

const ENDS_LINE = /^(?:p|li|blockquote|pre|h\d)$/;

export function htmlToText(html: string): string {
  return tokenize(html)
    .map((token) => {
      if (token.kind === 'text') return token.text;
      if (token.kind === 'close') return ENDS_LINE.test(token.tag) ? '\n' : '';
      if (token.tag === 'br') return '\n';
      return token.tag === 'li' ? '\n• ' : '';
    })
    .join('')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}
