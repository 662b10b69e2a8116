import { posix } from 'node:path';
import { expect, test } from 'vitest';
import { found, partsOf, schemaErrors } from '../../../../test/support/office';
import type { ExportDocument } from '../document';
import { awkwardDocument, callout, LOGO, ODD_FONT, screenshot } from '../office/testContent';
import { defaultExportOptions, type ExportOptions } from '../options';
import { testDocument } from '../testGuide';
import { renderPptx } from './renderPptx';

function render(doc: ExportDocument, options: Partial<ExportOptions> = {}) {
  const image = () => screenshot(200, 100);
  return renderPptx({ doc, options: { ...defaultExportOptions, ...options }, values: {}, image });
}

function slidesOf(...input: Parameters<typeof render>) {
  const parts = partsOf(render(...input));
  const texts = (xml = '') => found(xml, /<a:t>([^<]+)</g);
  return found(parts['ppt/presentation.xml']!, /(<p:sldId )/g).map((_, at) => {
    const xml = parts[`ppt/slides/slide${at + 1}.xml`]!;
    return { xml, texts: texts(xml), notes: texts(parts[`ppt/notesSlides/notesSlide${at + 1}.xml`]) };
  });
}

test('awkward content makes a valid file and stays as it was written', async () => {
  const options = { font: ODD_FONT, cover: { ...defaultExportOptions.cover, logo: LOGO, author: 'Ada' } };
  const bytes = render(awkwardDocument(), options);
  expect(await schemaErrors(bytes, 'pptx')).toEqual([]);

  // The validator does not look for the parts that the package names.
  const parts = partsOf(bytes);
  const named = Object.entries(parts).flatMap(([path, xml]) =>
    found(xml, /(?:Target="(?!http)|PartName="\/)(.*?)"/g).map((target) =>
      path.endsWith('.rels') ? posix.join(path, '../..', target) : target,
    ),
  );
  expect(Object.keys(parts)).toEqual(expect.arrayContaining(named));

  const { xml, texts } = slidesOf(awkwardDocument(), options)[2]!;
  expect(texts).toContain('R&amp;D &lt;b&gt;{numbers-1}');
  expect(xml).toContain('typeface="A &amp; &quot;B&quot;"');
  expect(found(xml, /<a:(buAutoNum|buChar)/g)).toEqual(['buAutoNum', 'buChar']);
  expect(found(xml, /<a:hlinkClick.*?<a:t>(.*?)</g)).toEqual(['web']);
});

test('the agenda holds twelve top-level steps a slide, and needs two', () => {
  const steps = Array.from({ length: 25 }, (_, at) => ({ id: `${at}`, title: `Key ${at + 1}` }));
  const slides = slidesOf(testDocument(steps));
  expect(slides).toHaveLength(29);
  expect(slides.slice(1, 4).map(({ texts }) => [texts[0], texts[1], texts.length - 1])).toEqual([
    ['Agenda', '1.  Key 1', 12],
    ['Agenda (continued)', '13.  Key 13', 12],
    ['Agenda (continued)', '25.  Key 25', 1],
  ]);
  expect(slides[4]!.notes).toEqual(['Step 1: Key 1']);
  expect(slidesOf(testDocument([{ id: 'a' }, { id: 'b', parentId: 'a' }]))).toHaveLength(3);
});

test('an agenda slide holds fewer steps when their titles take several lines', () => {
  const titles = ['Short', ...Array(8).fill('Two lines '.repeat(12)), 'Short'];
  const slides = slidesOf(testDocument(titles.map((title, at) => ({ id: `${at}`, title }))));
  expect(slides.slice(1, 3).map(({ texts }) => [texts[0], texts.length - 1])).toEqual([
    ['Agenda', 7],
    ['Agenda (continued)', 3],
  ]);
});

test('numbers stand out from a light accent', () => {
  const colorIn = (accent: string) => {
    const { xml } = slidesOf(testDocument([{ id: 'a', title: 'Save' }]), { accent }).at(-1)!;
    return found(xml, /srgbClr val="(\w+)"(?:(?!srgbClr).)*<a:t>1</gs);
  };
  expect([colorIn('#0b2a6b'), colorIn('#facc15')]).toEqual([['FFFFFF'], ['0F172A']]);
});

test('a callout has the direction of the person’s words, not of its label', () => {
  const doc = testDocument([{ id: 'a', title: 'Save' }]);
  doc.steps[0]!.blocks = [callout('<p>لا تغلق النافذة.</p>'), callout('<p>Wait.</p>')];
  const { xml } = slidesOf(doc).at(-1)!;
  expect(found(xml, /rtl="(\d)"(?:(?!rtl=).)*<a:t>(?:لا تغلق|Wait)/gs)).toEqual(['1', '0']);
});

test('callouts that do not fit go on to further slides, the last with the notes', () => {
  const doc = testDocument([{ id: 'a', title: 'Mix', imagePath: 'a.png' }]);
  doc.steps[0]!.blocks = Array(7).fill(callout(`<p>${'long '.repeat(40)}</p>`));
  const slides = slidesOf(doc, { numbering: false }).slice(1);
  expect(slides.map(({ texts, notes }) => [texts[0], (texts.length - 1) / 2, notes.length])).toEqual([
    ['Mix', 3, 8],
    ['Mix (continued)', 3, 0],
    ['Mix (continued)', 1, 8],
  ]);
});

test.each([
  ['', 11.4],
  ['<p>Text</p>', 8.4],
])('a small picture beside “%s” is enlarged to %f inches', (description, width) => {
  const { xml } = slidesOf(testDocument([{ id: 'a', description, imagePath: 'a.png' }]))[1]!;
  expect(Number(found(xml, /<p:pic>.*?<a:ext cx="(\d+)"/g)[0]) / 914_400).toBeCloseTo(width);
});

test('a callout grows with its lines, however short they are', () => {
  const heightOf = (html: string) => {
    const doc = testDocument([{ id: 'a', imagePath: 'a.png' }]);
    doc.steps[0]!.blocks = [callout(html)];
    const plate = /FFFBEB|cx="54864" cy="(\d+)"/g;
    return Number(found(slidesOf(doc)[1]!.xml, plate).find(Boolean)) / 914_400;
  };
  const heights = ['one', 'one<br>two<br>three', 'line<br>'.repeat(8), `one<br>${'long '.repeat(20)}`].map(
    heightOf,
  );
  expect(heights).toEqual([0.78, 1.12, 2.37, 1.37].map((height) => expect.closeTo(height)));
});
