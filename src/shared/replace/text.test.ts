import { expect, test } from 'vitest';
import type { ReplaceQuery } from '.';
import { matcher, preview, replaceHtml, replaceText } from './text';

const re = (find: string, options: Partial<ReplaceQuery> = {}) =>
  matcher({ find, matchCase: false, wholeWord: false, ...options })!;

test.for<[string, Partial<ReplaceQuery>, string, string]>([
  ['cat', { wholeWord: true }, 'concat cat_1 cat9 écat (cat) Cat.', 'concat cat_1 cat9 écat ($&) $&.'],
  ['E\u0301CRAN', {}, 'un écran', 'un $&'],
  ['a', { matchCase: true }, 'Aa', 'A$&'],
  ['[[a.b]]', {}, '[[a.b]] [[a-b]]', '$& [[a-b]]'],
  [' Portal', {}, 'Portal Portal', 'Portal$&'],
])('replaces %j with %j in %j', ([find, options, text, expected]) => {
  expect(replaceText(text, re(find, options), '$&').text).toBe(expected);
});

const HTML = '<p>Tom &amp; Jerry use <strong>Ac</strong>me&#39;s<!-- a > Tom --></p>';

test.for([
  ['Acme', HTML],
  ['strong', HTML],
  ['amp', HTML],
  ['&', HTML.replace('&amp;', () => '&lt;$&amp;&gt;')],
  ['Tom', HTML.replace('Tom', () => '&lt;$&amp;&gt;')],
] as const)('replacing %j keeps the markup', ([find, expected]) => {
  expect(replaceHtml(HTML, re(find), '<$&>').text).toBe(expected);
});

test.for([
  ['0123456789cat0123456789', '…789\u0001dog\u00020123…'],
  ['a cat', 'a \u0001dog\u0002'],
  ['no such animal', 'no such an'],
] as const)('previews %j', ([text, after]) => {
  expect(preview(text, re('cat'), 'dog', 10).after).toBe(after);
});
