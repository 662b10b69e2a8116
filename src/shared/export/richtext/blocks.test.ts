import { expect, it } from 'vitest';
import { htmlToBlocks } from './blocks';

const paragraph = (...runs: object[]) => ({ kind: 'paragraph', level: 0, runs });
const item = (text: string, level: number, ordered: boolean, index: number) => ({
  kind: 'item',
  level,
  ordered,
  index,
  runs: [{ text }],
});

it.each([
  [
    '<p> a <b>b</b><strong>c</strong> d </p> <p> </p>',
    [paragraph({ text: 'a ' }, { text: 'bc', bold: true }, { text: ' d' })],
  ],
  [
    '<ol><li><p>a</p><ul><li>b</li></ul></li><li>c</li></ol>',
    [item('a', 0, true, 1), item('b', 1, false, 1), item('c', 0, true, 2)],
  ],
  ['<li>a</li>', [{ kind: 'item', level: 0, ordered: false, runs: [{ text: 'a' }] }]],
  [
    '<blockquote><p>a</p></blockquote>b',
    [{ kind: 'quote', level: 0, runs: [{ text: 'a' }] }, paragraph({ text: 'b' })],
  ],
  [
    '<h2>a</h2><pre><code> b\n  c </code></pre>',
    [
      { kind: 'heading', level: 2, runs: [{ text: 'a' }] },
      { kind: 'code', level: 0, runs: [{ text: ' b\n  c ' }] },
    ],
  ],
  [
    '</u></b><p>a<br>b<a href="mailto:x">c</a><a href="step:1"><code>d</code></a><script>e</script></p>',
    [paragraph({ text: 'a\nb' }, { text: 'c', href: 'mailto:x' }, { text: 'd', code: true })],
  ],
])('reads %s', (html, blocks) => {
  expect(htmlToBlocks(html)).toEqual(blocks);
});
