import { expect, it } from 'vitest';
import { sanitizeHtml, sanitizeStored } from './sanitize';

it.each([
  [
    '<p onclick=x>Hi <a href="javascript:alert(1)">x</a><img src=x onerror=y><script>bad</script></p>',
    '<p>Hi <a>x</a></p>',
  ],
  ['<p>a</p><svg><style>x</style><p>y</p></svg><p>b</p></script>', '<p>a</p><p>b</p>'],
  ['<div><span style="color:red">a</span></div><br></br>', '<span>a</span><br>'],
  ['&lt;img onerror=x&gt; &copy; &AMP; "', '&lt;img onerror=x&gt; &amp;copy; &amp; &quot;'],
  ['<a href="#part">a</a>', '<a href="#part">a</a>'],
  ['<p>One <i>two <b>three</b></p><ul><li>four', '<p>One <i>two <b>three</b></p><ul><li>four</li></ul></i>'],
  [
    `<a href=' HTTPS://x.org/?a=1&amp;b="2"'>a</a>`,
    '<a href="HTTPS://x.org/?a=1&amp;b=&quot;2&quot;" target="_blank" rel="noopener">a</a>',
  ],
  [
    '<a href="/file">a</a><a href="step:1">b</a><a href="java&#115;cript:x">c</a>',
    '<a>a</a><a>b</a><a>c</a>',
  ],
])('makes %s safe', (html, safe) => {
  expect(sanitizeHtml(html)).toBe(safe);
});

it('takes step links only from the resolver, and only when they are safe', () => {
  const html = '<a href="step:1">a</a><a href="step:2">b</a><a href="step:3">c</a>';
  const addresses: Record<string, string> = { 'step:1': '#step-1', 'step:2': 'javascript:x' };
  expect(sanitizeHtml(html, (href) => addresses[href])).toBe('<a href="#step-1">a</a><a>b</a><a>c</a>');
});

it.each([
  ['<a href="step:1" onclick=x>a</a><a href="javascript:x">b</a>', '<a href="step:1">a</a><a>b</a>'],
  ['<a href="https://x.org">&quot;a&quot; &amp; b</a>', '<a href="https://x.org">"a" &amp; b</a>'],
  [
    '<p><strong>Never </strong><strong>touch</strong> <i><b>hot</b></i><em> pans</em></p>',
    '<p><strong>Never touch</strong> <strong><em>hot</em></strong><em> pans</em></p>',
  ],
  [
    '<p>One\n two<br>\n  three\n</p>\n<ul>\n<li>a</li></ul>',
    '<p>One two<br>three</p><ul><li><p>a</p></li></ul>',
  ],
])('gives %s the form that the editor writes', (html, stored) => {
  expect(sanitizeStored(html)).toBe(stored);
  expect(sanitizeStored(stored)).toBe(stored);
});
