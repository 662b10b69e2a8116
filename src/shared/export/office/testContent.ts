import type { ExportCallout, ExportDocument } from '../document';
import type { Picture } from '../picture';
import { testDocument, testGuide } from '../testGuide';

export const LOGO =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

export const PNG = Uint8Array.from(atob(LOGO.split(',')[1]!), (sign) => sign.charCodeAt(0));

export const screenshot = (width = 1600, height = 900): Picture => ({
  bytes: PNG,
  mime: 'image/png',
  width,
  height,
});

export function callout(html: string, fields: Partial<ExportCallout> = {}): ExportCallout {
  return { type: 'warning', position: 'after-description', title: '', html, markdown: '', ...fields };
}

export const ODD_FONT = 'A & "B"';

/** Every kind of content, with characters that XML forbids or reads as markup. */
export function awkwardDocument(): ExportDocument {
  const title = 'R\u000b&D \uffff<b>\ud800{numbers-1}';
  const description =
    '<h2>Head</h2><p><b>Bold</b><br>next&#xFFFE; <a href="https://example.com/a b?c=1&amp;d=2">web</a> ' +
    '<a href="http://[broken">broken</a> <a href="step:last">last</a> <a href="#step-gone">gone</a></p>' +
    '<ol><li><i>Mixed</i> item<ul><li><s>Old</s></li></ul></li></ol><blockquote>Quote</blockquote><pre>a\n b</pre>';
  const doc = testDocument(
    [
      { id: 'first', title, description, imagePath: 'a.png' },
      { id: 'child', parentId: 'first', imagePath: 'b.png' },
      { id: 'text', title: 'Section', settings: { contentBlock: true } },
      { id: 'last', title: 'Last' },
    ],
    { guide: testGuide({ title, description }) },
  );
  doc.steps[0]!.blocks = [
    callout(doc.steps[0]!.html),
    callout('', { type: 'dark', position: 'before-title' }),
  ];
  doc.steps[0]!.branches = [{ label: title, target: null }];
  return doc;
}
