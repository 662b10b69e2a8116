import { expect, it } from 'vitest';
import { htmlToMarkdown } from './markdown';

it.each([
  ['<h1>Top</h1><p>a <u>b</u> <strong>c</strong> <i>d</i> <s>e</s></p>', '### Top\n\na b **c** _d_ ~~e~~'],
  ['<p><b>Note: </b>press <i> the <b>key </b></i>.</p>', '**Note:** press _the **key**_ .'],
  ['<p>a<b> </b>b<b><i><br></i></b><b>c<br></b>d</p>', 'a b  \n**c**  \nd'],
  ['<p>1 * 2 # [x] &lt;b&gt; a_b | `c` \\</p>', '1 \\* 2 \\# \\[x\\] \\<b\\> a\\_b \\| \\`c\\` \\\\'],
  ['<p>a<br>b \n  c</p>\n<p>d</p><hr><p>e</p>', 'a  \nb c\n\nd\n\n---\n\ne'],
  ['<p>x</p><ul><li>a<ul><li>b</li></ul></li><li>c</li></ul><p>y</p>', 'x\n\n- a\n  - b\n- c\n\ny'],
  ['<ol><li><p>a</p></li><li><p>b</p><p>more</p></li></ol>', '1. a\n2. b  \n   more'],
  ['<ol><li>a<ol><li>b<ul><li>c</li></ul></li></ol></li><li>d</li></ol>', '1. a\n   1. b\n      - c\n2. d'],
  ['<blockquote>\n<p>a</p><p>b</p></blockquote>', '> a\n\nb'],
  ['<p><code>a_b * c</code> <code>`x`</code></p>', '`a_b * c` `` `x` ``'],
  ['<pre><code>if (a)\n  <b>b_c</b>;</code></pre><p>d</p>', '```\nif (a)\n  b_c;\n```\n\nd'],
  [
    '<p><a href="https://x.org/a b_(c)">x</a> <a href="step:1">y</a></p>',
    '[x](https://x.org/a%20b_%28c%29) y',
  ],
  ['<style>p{}</style><mark>a</mark></li></ul></a>', 'a'],
])('writes %s', (html, markdown) => {
  expect(htmlToMarkdown(html)).toBe(markdown);
});
