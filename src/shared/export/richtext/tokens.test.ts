import { expect, it } from 'vitest';
import { type HtmlToken, tokenize } from './tokens';

const brief = (token: HtmlToken) => {
  if (token.kind === 'text') return token.text;
  if (token.kind === 'close') return `</${token.tag}>`;
  return `<${token.tag}${token.selfClosing ? '/' : ''}> ${JSON.stringify(token.attrs)}`;
};

it.each([
  ['a < b <my-tag> </ p> <3', ['a < b <my-tag> </ p> <3']],
  ['<!-- <b> --x-->a<!--b', ['a<!--b']],
  ['<P>1&lt;2</P >', ['<p> {}', '1<2', '</p>']],
  [`<a HREF = "x>y" t='"' n b=c/d>`, [`<a> {"href":"x>y","t":"\\"","n":"","b":"c/d"}`]],
  ['<a href=1 href=&quot;2 />', ['<a/> {"href":"\\"2"}']],
  ['<a t="open>text', ['<a> {"t":"\\"open"}', 'text']],
  ['<br><hr/><a x / >', ['<br/> {}', '<hr/> {}', '<a x / >']],
])('reads %s', (html, tokens) => {
  expect(tokenize(html).map(brief)).toEqual(tokens);
});

it('reads a megabyte of unfinished markup as text', () => {
  for (const piece of ['<a x ', '<a x="', `<a x='<b y="`, '<!--', '<', '<a    ', '"<b =', '&#1']) {
    const html = `${piece.repeat(1_000_000 / piece.length)}/ =`;
    const text = tokenize(html).map((token) => (token.kind === 'text' ? token.text : ''));
    expect(text.join('') === html, piece).toBe(true);
  }
});
