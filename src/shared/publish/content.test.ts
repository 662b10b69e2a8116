import { expect, it } from 'vitest';
import type { ExportCallout } from '../export/document';
import { htmlToBlocks } from '../export/richtext';
import { testDocument, testGuide } from '../export/testGuide';
import { toConfluence } from './confluence';
import { blocksToHtml } from './html';
import { toNinjaOne } from './ninjaArticle';
import { defaultNinjaArticleStyle } from './ninjaone';
import { richText, toNotion } from './notion';
import { toWordpress, wordpressTitle } from './wordpress';

const callout = (type: ExportCallout['type'], position: ExportCallout['position']) => ({
  type,
  position,
  title: '',
  html: '<p>Mind</p>',
  markdown: '',
});

const doc = testDocument(
  [
    { id: 'a', title: 'Open <it>', description: '<p>Text</p>', imagePath: '01.png' },
    { id: 'b', parentId: 'a' },
    { id: 'c', settings: { contentBlock: true }, description: '<p>End</p>' },
  ],
  { guide: testGuide({ description: '<p>Intro</p>' }) },
);
doc.steps[0]!.blocks = [callout('dark', 'after-image'), callout('warning', 'before-description')];
const ALL = { numbering: true, intro: true };

it.each([
  [
    '<ul><li>a<ol><li>b</li></ol></li></ul><ol><li>c</li></ol><h1>d</h1>',
    '<ul><li>a<ol><li>b</li></ol></li><li>c</li></ul><h3>d</h3>',
  ],
  [
    '<p><a href="mailto:a@b.c"><b><code>x</code></b></a><a href="#step-2">y</a></p>',
    '<p><a href="mailto:a@b.c"><strong><code>x</code></strong></a>y</p>',
  ],
  [
    '<pre><code>a &lt;\nb</code></pre><blockquote>c<br>d</blockquote>',
    '<pre>a &lt;\nb</pre><blockquote><p>c<br>d</p></blockquote>',
  ],
])('writes %j as plain HTML', (html, written) => {
  expect(blocksToHtml(htmlToBlocks(html))).toBe(written);
});

it('writes a guide for Confluence in reading order', () => {
  expect(toConfluence(doc, ALL).split('\n')).toEqual([
    '<p>Intro</p>',
    '<h2>1. Open &lt;it&gt;</h2>',
    '<ac:structured-macro ac:name="note"><ac:parameter ac:name="title">Warning</ac:parameter><ac:rich-text-body><p>Mind</p></ac:rich-text-body></ac:structured-macro>',
    '<p>Text</p>',
    '<p><ac:image ac:width="800"><ri:attachment ri:filename="01.png" /></ac:image></p>',
    '<ac:structured-macro ac:name="panel"><ac:rich-text-body><p>Mind</p></ac:rich-text-body></ac:structured-macro>',
    '<h3>1.1. Untitled step</h3>',
    '<p>End</p>',
  ]);
});

it('leaves out numbers and the introduction on request', () => {
  const html = toWordpress(doc, (name) => `/${name}`, { numbering: false, intro: false });
  expect(html).toMatch(/^<h2>Open &lt;it&gt;<\/h2>.*<img src="\/01.png" alt="Open &lt;it&gt;"/s);
});

it('leaves an error code in a WordPress title, from which its address is made', () => {
  expect(wordpressTitle('0x80070005 at 1920x1080')).toBe('0x80070005 at 1920&#120;1080');
});

it('gives links on a WordPress callout the colour of its text, not of the theme', () => {
  const linked = testDocument([{ id: 'a' }]);
  linked.steps[0]!.blocks = [
    { ...callout('dark', 'after-title'), html: '<p><a href="https://b.c">b</a></p>' },
  ];
  expect(toWordpress(linked, () => '', ALL)).toContain('<a style="color:inherit" href="https://b.c">b</a>');
});

it('gives Notion a callout’s title as a bold line, and web links only', () => {
  expect(toNotion(doc, () => undefined, ALL)[2]).toMatchObject({
    callout: {
      color: 'yellow_background',
      rich_text: [
        { text: { content: 'Warning' }, annotations: { bold: true } },
        { text: { content: '\n' } },
        { text: { content: 'Mind' } },
      ],
    },
  });
  expect(
    richText([
      { text: 'a', href: 'mailto:a@b.c', strike: true },
      { text: 'b', href: 'https://b.c' },
    ]),
  ).toEqual([
    { type: 'text', text: { content: 'a' }, annotations: { strikethrough: true } },
    { type: 'text', text: { content: 'b', link: { url: 'https://b.c' } } },
  ]);
});

it('styles a NinjaOne article inline', () => {
  const filled = toNinjaOne(doc, () => '', ALL);
  expect(filled).toContain(
    '<p style="margin:0 0 12px;color:#f8fafc"><span style="color:#f8fafc">Mind</span></p>',
  );
  expect(filled.match(/border-top/g)).toHaveLength(1);
  expect(filled).not.toContain('<img');
  const articleStyle = { ...defaultNinjaArticleStyle, callouts: 'outline' as const, dividers: false };
  const outlined = toNinjaOne(doc, (name) => `cid:${name}`, { ...ALL, articleStyle });
  expect(outlined).toContain('src="cid:01.png"');
  expect(outlined).not.toMatch(/<span|background|border-top/);
});
