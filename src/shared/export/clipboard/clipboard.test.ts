import { expect, test } from 'vitest';
import { testDocument } from '../testGuide';
import { renderClipboardHtml } from './clipboardHtml';
import { renderClipboardText } from './clipboardText';

const doc = testDocument([
  { id: 'a', title: '<Open>', imagePath: 'a.png' },
  { id: 'b', title: 'Save', parentId: 'a', description: '<p>One</p><p>Two</p>' },
]);
doc.steps[1]!.blocks = [{ type: 'dark', position: 'after-image', title: '', html: 'Careful', markdown: '' }];
const input = { doc, numbering: true, includeIntro: true, accent: 'red', font: '' };

test('plain text indents substeps and their texts', () => {
  expect(renderClipboardText(input)).toBe(
    'Guide\n\n1. <Open>\n\n   1.1. Save\n      One\n      Two\n      Careful\n',
  );
});

test('formatted text escapes titles and fits pictures, or leaves them out', () => {
  const html = renderClipboardHtml({ ...input, imageSrc: () => 'data:x' });
  expect(html).toContain('<span style="color:#1f66dd">1.</span> &lt;Open&gt;');
  expect(html).toContain('<img src="data:x" width="640" height="480"');
  expect(renderClipboardHtml({ ...input, imageSrc: null })).not.toContain('<img');
});

test('texts of right-to-left scripts are marked as such for programs that do not look', () => {
  const shortcuts = testDocument([
    { id: 'a', title: 'שמור', description: '<p>Press Enter.</p><ul><li>انقر هنا</li></ul>' },
  ]);
  shortcuts.steps[0]!.blocks = [
    { type: 'info', position: 'after-image', title: '', html: 'خطر', markdown: '' },
  ];
  const html = renderClipboardHtml({ ...input, doc: shortcuts, imageSrc: null });
  expect(
    [...html.matchAll(/<(\w+) dir="(\w+)" style="text-align:(\w+);/g)].map((found) =>
      found.slice(1).join(' '),
    ),
  ).toEqual(['h2 ltr left', 'p rtl right', 'p ltr left', 'ul rtl right', 'li rtl right', 'td rtl right']);
  expect(renderClipboardHtml({ ...input, imageSrc: null })).not.toContain(' dir=');
});
