import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { found, partsOf, schemaErrors } from '../../../../test/support/office';
import { wrapLines } from '../../annotations/text';
import type { BlockPosition } from '../../records';
import type { ExportDocument } from '../document';
import { awkwardDocument, callout, LOGO, ODD_FONT, PNG, screenshot } from '../office/testContent';
import { emptySop } from '../sop';
import type { DocumentTemplate } from '../template';
import { BUILT_IN_TEMPLATES, modern } from '../template/builtInTemplates';
import { SECTION_KINDS, sections } from '../template/parts';
import { testDocument } from '../testGuide';
import { type DocxInput, renderDocx } from './renderDocx';

function render(doc: ExportDocument, template: DocumentTemplate, more: Partial<DocxInput> = {}) {
  return renderDocx({
    doc,
    template,
    sop: { ...emptySop, purpose: 'Why\n- Because' },
    values: { Guide_Title: doc.title },
    image: () => screenshot(),
    painters: { paintCoverGraphics: async () => PNG, paintPageLayer: async () => PNG },
    ...more,
  });
}

const bodyOf = async (...input: Parameters<typeof render>) =>
  partsOf(await render(...input))['word/document.xml']!;
const textOf = (xml: string) => found(xml, /<w:t[ >][^<]*?(?<=>)([^<]*)/g).join('');
const paragraphsOf = (xml: string) => found(xml, /<w:p>(.*?)<\/w:p>/gs);

function custom(): DocumentTemplate {
  const design = structuredClone(modern());
  design.name = 'a design with everything';
  design.sections = sections(SECTION_KINDS);
  design.sections.find(({ kind }) => kind === 'steps')!.title = '';
  design.page.border = { style: 'double', width: 20, color: '#abc', inset: 15, radius: 0 };
  design.cover.pageBorder = true;
  Object.assign(design.cover.elements[1]!, { x: -5.5, y: 0, h: 1, background: '#ff000080' });
  design.header.left.image = LOGO;
  design.body.text.font = ODD_FONT;
  design.body.layout = 'left';
  return design;
}

test.concurrent.each([...BUILT_IN_TEMPLATES, custom()])(
  'awkward content in $name makes a valid file',
  async (design) => {
    const bytes = await render(awkwardDocument(), design);
    expect(await schemaErrors(bytes, 'docx')).toEqual([]);

    // The validator does not follow references.
    const parts = partsOf(bytes);
    const body = parts['word/document.xml']!;
    const bookmarks = found(body, /<w:bookmarkStart [^>]*w:name="(.*?)"/g);
    expect(new Set(bookmarks).size).toBe(bookmarks.length);
    expect(bookmarks).toEqual(expect.arrayContaining(found(body, /(?:w:anchor="|PAGEREF )(\w+)/g)));
    const lists = found(parts['word/numbering.xml']!, /<w:num w:numId="(\d+)"/g);
    expect(lists).toEqual(expect.arrayContaining(found(body, /<w:numId w:val="(.*?)"/g)));
    expect(textOf(body)).toContain('R&amp;D &lt;b&gt;{numbers-1}');
    // Page references stay blank when the writer's layout gives up.
    expect(body).not.toMatch(/"separate"\/>(?!<w:t[^>]*>\d)/);
    const links = found(parts['word/_rels/document.xml.rels']!, /Target="(http.*?)"/g);
    expect(new Set(links)).toEqual(new Set(['https://example.com/a%20b?c=1&amp;d=2']));
  },
);

test('every picture is stored once with its own bytes, fitted and never enlarged', async () => {
  const small = { bytes: new Uint8Array([1, 2, 3]), mime: 'image/jpeg', width: 300, height: 200 };
  const pictures = [screenshot(), small, null, screenshot(900, 1600)];
  const doc = testDocument(pictures.map((_, at) => ({ id: `${at}`, imagePath: `${at}` })));
  const bytes = await render(doc, modern(), { image: ({ name }) => pictures[Number(name.at(-1))] ?? null });
  const extents = found(partsOf(bytes)['word/document.xml']!, /<wp:inline.*?<wp:extent (.*?)\/>/g);
  expect(extents.map((extent) => found(extent, /(\d+)/g).map((emu) => Number(emu) / 9525))).toEqual([
    [673, 378],
    [300, 200],
    [333, 592],
  ]);
  const media = Object.entries(unzipSync(bytes)).filter(([path]) => path.startsWith('word/media/'));
  expect(media.map(([path, data]) => [path.slice(-3), data]).sort()).toEqual([
    ['jpg', small.bytes],
    ['png', PNG],
  ]);
});

test('a tall picture leaves room for all that its step keeps on its page', async () => {
  const training = BUILT_IN_TEMPLATES.find(({ id }) => id === 'builtin-training')!;
  const heightWith = async (words: string, position?: BlockPosition) => {
    const doc = testDocument([
      { id: 'a', title: 'Heading', description: `<p>${words}</p>`, settings: { contentBlock: true } },
      { id: 'b', imagePath: 'b' },
    ]);
    if (position) doc.steps[1]!.blocks = [callout('<p>Hot</p>', { position })];
    const body = await bodyOf(doc, training, { image: () => screenshot(900, 1600) });
    return Number(found(body, /<wp:inline.*?<wp:extent cx="\d+" cy="(\d+)"/g)[0]);
  };
  const words = 'Read this first. '.repeat(15);
  const height = await heightWith(words);
  expect(height).toBeLessThan(await heightWith(''));
  for (const position of ['before-title', 'before-image', 'after-image'] as const)
    expect(await heightWith(words, position), position).toBeLessThan(height);
  // Beside the picture.
  expect(await heightWith(words, 'after-title')).toBe(height);
});

test.each(['below', 'right'] as const)(
  'a list above a picture (%s) leaves it as much room as paragraphs',
  async (layout) => {
    const design = BUILT_IN_TEMPLATES.find(({ id }) => id === 'builtin-training')!;
    const heights = [`<ul>${'<li>Item</li>'.repeat(9)}</ul>`, '<p>Item</p>'.repeat(9)].map(async (html) => {
      const doc = testDocument([{ id: 'a', title: 'First', imagePath: 'a' }]);
      doc.steps[0]!.blocks = [callout(html, { position: 'before-title' })];
      const template = { ...design, body: { ...design.body, layout } };
      const body = await bodyOf(doc, template, { image: () => screenshot(900, 1600) });
      return Number(found(body, /<wp:inline.*?<wp:extent cx="\d+" cy="(\d+)"/g)[0]);
    });
    const [list, paragraphs] = await Promise.all(heights);
    expect(list).toBe(paragraphs);
  },
);

test.each([
  ['<ol><li>a</li><li>a</li></ol><ol><li>b</li></ol>'],
  ['<ul><li>•<ol><li>a</li><li>a</li></ol></li><li>•<ol><li>b</li></ol></li></ul>'],
  ['<ol><li>a<ol><li>a</li></ol></li><li>a<ul><li>•<ol><li>b</li></ol></li></ul></li><li>a</li></ol>'],
  ['<ol><li>a</li></ol><p>Text</p><ol><li></li><li>b</li></ol>'],
])('items count on together only when they have the same letter: %s', async (description) => {
  const body = await bodyOf(testDocument([{ id: 'a', description }]), modern());
  const items = paragraphsOf(body).filter((xml) => /^[ab]$/.test(textOf(xml)));
  const lists = items.map((xml) => found(xml, /<w:numId w:val="(\d+)"/g)[0]);
  expect(lists.map((list) => (list === lists[0] ? 'a' : 'b'))).toEqual(items.map(textOf));
});

test('text without blanks is counted into pages and written as it is', async () => {
  const description = 'กดปุ่มบันทึก'.repeat(500);
  const steps = ['a', 'b', 'c'].map((id) => ({ id, title: id, description }));
  const body = await bodyOf(testDocument(steps), modern());
  expect(found(body, /PAGEREF step.*?"separate"\/>.*?<w:t[^>]*>(\d*)/gs)).toEqual(['2', '3', '4']);
  expect(textOf(body)).toContain(description);
});

test("a cover's title ends above the next text in a wider font too", async () => {
  const design = modern();
  for (let words = 1; words <= 20; words++) {
    const values = { Guide_Title: Array(words).fill('manual').join(' '), Date: 'Today' };
    const body = await bodyOf(testDocument([]), design, { values });
    const [title, below] = paragraphsOf(body).filter((xml) => xml.includes('<w:framePr'));
    const number = (xml: string, attribute: RegExp) => Number(attribute.exec(xml)![1]);
    const letter = number(title!, /<w:sz w:val="(\d+)"/) * 10 * 0.55 * 1.2;
    const width = number(title!, /<w:framePr [^>]*w:w="(\d+)"/);
    const lines = wrapLines(values.Guide_Title, width, (part) => part.length * letter);
    const line = number(title!, /w:line="(\d+)" w:lineRule="exact"/);
    const [top, end] = [title!, below!].map((xml) => number(xml, /<w:framePr [^>]*w:y="(\d+)"/));
    expect(top! + lines.length * line, `${words} words`).toBeLessThanOrEqual(end!);
  }
});

test('one step per page breaks before later top-level steps, above their callouts', async () => {
  const doc = testDocument([
    { id: 'text', title: 'Section', settings: { contentBlock: true } },
    { id: 'a', title: 'First' },
    { id: 'b', title: 'Child', parentId: 'a' },
    { id: 'c', title: 'Second' },
    { id: 'd', title: 'Third' },
  ]);
  doc.steps[4]!.blocks = [callout('<p>Hot</p>', { position: 'before-title' })];
  const design = modern();
  const body = await bodyOf(doc, {
    ...design,
    body: { ...design.body, flow: 'one-per-page', badge: 'text' },
  });
  const starts = paragraphsOf(body).filter((xml) => xml.includes('<w:pageBreakBefore/>'));
  expect(starts.map(textOf)).toEqual(['Section', '2. Second', 'Warning']);
});

test('the text beside a picture is indented once, with its table', async () => {
  const doc = testDocument([
    { id: 'a', title: 'First' },
    { id: 'b', parentId: 'a', description: '<p>Beside</p>', imagePath: 'b.png' },
  ]);
  const design = modern();
  const body = await bodyOf(doc, { ...design, body: { ...design.body, layout: 'right' } });
  expect(body).toMatch(/<w:tblInd [^>]*w:w="454"/);
  expect(paragraphsOf(body).find((xml) => textOf(xml) === 'Beside')).not.toContain('<w:ind');
});

test('texts of right-to-left scripts are marked as such', async () => {
  const doc = testDocument([
    { id: 'a', title: 'שמור "Word".', description: '<p>Save it.</p><p>انقر هنا.</p>' },
    { id: 'b', title: 'Save' },
  ]);
  const body = await bodyOf(doc, modern());
  const marked = paragraphsOf(body).filter((xml) => xml.includes('<w:bidi/>') && xml.includes('<w:rtl/>'));
  expect(marked.map(textOf)).toEqual([' 1   שמור &quot;Word&quot;.', 'انقر هنا.']);
  // The contents, where the paragraph has the direction of its number.
  expect(body).toContain('>\u202bשמור &quot;Word&quot;.\u202c<');
});

test.each([
  ['Save', '<p>انقر هنا.</p>', false],
  ['שמור', '<p>Save it.</p>', true],
])(
  'a picture stands on the side that the title %j gives it, whatever the text',
  async (title, description, turned) => {
    const doc = testDocument([{ id: 'a', title, description, imagePath: 'a.png' }]);
    const design = modern();
    const body = await bodyOf(doc, { ...design, body: { ...design.body, layout: 'right' } });
    // Programs choose a side of their own where the file names none.
    expect(found(body, /<w:bidiVisual(.*?)\/>/g)).toEqual([turned ? '' : ' w:val="off"']);
  },
);

test('headings and labels stay with what follows them', async () => {
  const note = {
    id: 'n',
    type: 'info',
    position: 'after-title',
    title: '',
    description: '<p>Text</p>',
  } as const;
  const doc = testDocument([
    { id: 'a', title: 'Heading', description: '<p>Sentence</p>', settings: { contentBlock: true } },
    { id: 'b', title: 'First', settings: { textBlocks: [note] } },
  ]);
  const all = paragraphsOf(await bodyOf(doc, modern()));
  const [first, last] = ['Heading', 'Text'].map((text) => all.findLastIndex((xml) => textOf(xml) === text));
  expect(all.slice(first, last).map((xml) => [textOf(xml), xml.includes('<w:keepNext/>')])).toEqual([
    ['Heading', true],
    ['Sentence', true],
    ['', true],
    [' 1   First', true],
    ['Note', true],
  ]);
});

test.each([
  [2, [true, true, true]],
  [8, [true, true, true]],
  [12, [true, true, false]],
])('a text of %i lines above a step stays whole, and with the step where both fit', async (lines, kept) => {
  const training = BUILT_IN_TEMPLATES.find(({ id }) => id === 'builtin-training')!;
  const description = `<ul>${'<li>Item</li>'.repeat(lines)}</ul>`;
  const doc = testDocument([
    { id: 'a', title: 'Check', description, settings: { contentBlock: true } },
    { id: 'b', title: 'First', imagePath: 'a.png' },
  ]);
  const all = paragraphsOf(await bodyOf(doc, training));
  const last = all.findLastIndex((xml) => textOf(xml) === 'Item');
  expect(all.slice(last - 1, last + 2).map((xml) => xml.includes('<w:keepNext/>'))).toEqual(kept);
});

test('no item or two of a list stand alone on a page', async () => {
  const description = `<p>Text</p><ul>${'<li>Item</li>'.repeat(8)}</ul>`;
  const all = paragraphsOf(await bodyOf(testDocument([{ id: 'a', title: 'First', description }]), modern()));
  const items = all.filter((xml) => textOf(xml) === 'Item');
  expect(items.map((xml) => (xml.includes('<w:keepNext/>') ? '+' : '-')).join('')).toBe('++---++-');
});

test('a step without a picture is not parted where its callouts and choices begin', async () => {
  const doc = testDocument([{ id: 'a', title: 'First', description: '<p>One</p><p>Two</p>' }]);
  doc.steps[0]!.blocks = [callout('<p>Hot</p>', { type: 'dark' })];
  doc.steps[0]!.branches = [{ label: 'it rains', target: null }];
  const kept = paragraphsOf(await bodyOf(doc, { ...modern(), sections: sections(['steps']) }))
    .filter((xml) => textOf(xml))
    .slice(-6)
    .map((xml) => `${xml.includes('<w:keepNext/>') ? '+' : '-'}${textOf(xml).trim()}`);
  expect(kept).toEqual([
    '+1   First',
    '-One',
    '+Two',
    '+Hot',
    '+Choose your path',
    '-If it rains, you’re done.',
  ]);
});

test('nothing that could begin a page of its own follows a picture', async () => {
  const doc = testDocument([
    { id: 'a', title: 'First', imagePath: 'a.png' },
    { id: 'b', title: 'Second' },
  ]);
  const all = paragraphsOf(await bodyOf(doc, modern()));
  expect(textOf(all[all.findLastIndex((xml) => xml.includes('<w:drawing>')) + 1]!)).toMatch(/Second$/);
});

test('the text beside a picture stays with it as long as a page holds it', async () => {
  const design = BUILT_IN_TEMPLATES.find(({ id }) => id === 'builtin-training')!;
  const rows = [5, 90].map(async (lines) => {
    const description = '<p>Line</p>'.repeat(lines);
    const body = await bodyOf(testDocument([{ id: 'a', description, imagePath: 'a.png' }]), design);
    return body.includes('<w:cantSplit/>');
  });
  expect(await Promise.all(rows)).toEqual([true, false]);
});

test('a step with a picture, the end of a table and all rows to sign stay on one page', async () => {
  const note = (position: 'after-description' | 'before-image' | 'after-image') =>
    ({ id: position, type: 'dark', position, title: '', description: position }) as const;
  const textBlocks = [note('after-description'), note('before-image'), note('after-image')];
  const doc = testDocument([
    { id: 'a', title: 'First', description: '<p>Text</p>', imagePath: 'a.png', settings: { textBlocks } },
  ]);
  const design = { ...modern(), sections: sections(['steps', 'revisions', 'signoff']) };
  const signoff = ['Writer', 'Reader', 'Tester', 'Keeper', 'Owner'].map((role) => ({
    role,
    name: '',
    date: '',
  }));
  const revisions = ['5', '4', '3', '2', '1'].map((revision) => ({
    revision,
    date: '',
    author: '',
    change: '',
  }));
  const all = paragraphsOf(await bodyOf(doc, design, { sop: { ...emptySop, revisions, signoff } }));
  const kept = all
    .slice(all.findLastIndex((xml) => textOf(xml).endsWith('First')))
    .filter((xml) => textOf(xml) || xml.includes('<w:drawing>'))
    .map((xml) => `${xml.includes('<w:keepNext/>') ? '+' : '-'}${textOf(xml)}`);
  expect(kept.join(' ')).toBe(
    '+ 1   First +Text +after-description +before-image + -after-image ' +
      '+Revision history +Revision +Date +Author +Change -5 -4 +3 +2 -1 ' +
      '+Approval +Role +Name +Signature +Date +Writer +Reader +Tester +Keeper -Owner',
  );
});

/** The header of the pages that hold the guide. */
async function headerOf(design: DocumentTemplate): Promise<string> {
  const parts = partsOf(await render(testDocument([]), design));
  return Object.entries(parts).find(([path, xml]) => /header\d/.test(path) && xml.includes('<w:tbl>'))![1];
}

test.each([
  [{ left: 'A long title of a guide', center: '', right: '' }, [1]],
  [{ left: 'A long title of a guide '.repeat(9), center: '', right: 'Quality Assurance' }, [0.8, 0.2]],
  [{ left: '', center: 'A long title of a guide', right: 'Quality Assurance' }, [0.2, 0.7, 0.2]],
])('the zones of a header share its width by what they hold: %o', async (texts, shares) => {
  const design = modern();
  for (const side of ['left', 'center', 'right'] as const) design.header[side].text = texts[side];
  const columns = found(await headerOf(design), /<w:gridCol w:w="(\d+)"/g).map(Number);
  const width = columns.reduce((sum, column) => sum + column);
  expect(columns.map((column) => Math.round((column / width) * 10) / 10)).toEqual(shares);
});

test.each([
  [1, 10],
  [12, 4.94],
])('a logo %i times as wide as high is %f mm high in a header', async (width, height) => {
  const logo = PNG.with(19, width);
  const design = modern();
  design.header.left = {
    text: '',
    image: `data:image/png;base64,${btoa(String.fromCharCode(...logo))}`,
    imageHeight: 10,
  };
  design.header.center.text = 'A title';
  const sizes = found(await headerOf(design), /<w:tbl>.*?<wp:extent cx="\d+" cy="(\d+)"/g);
  expect(Number(sizes[0]) / 36_000).toBeCloseTo(height, 1);
});

test('a page break goes above the headings of the step that wants it', async () => {
  const doc = testDocument([
    { id: 'a', title: 'Heading', settings: { contentBlock: true } },
    { id: 'b', title: 'First', settings: { forceNewPage: true } },
    { id: 'c', title: 'Other', settings: { contentBlock: true } },
    { id: 'd', title: 'Second', settings: { forceNewPage: true } },
  ]);
  const body = await bodyOf(doc, { ...modern(), sections: sections(['steps', 'signoff']) });
  const starts = paragraphsOf(body).filter((xml) => xml.includes('<w:pageBreakBefore/>'));
  expect(starts.map(textOf)).toEqual(['Steps', 'Other']);
});

test('a landscape page is wider than high, and the body counts its pages from 1', async () => {
  const design = modern();
  const page = { ...design.page, size: 'Letter', orientation: 'landscape' } as const;
  const body = await bodyOf(testDocument([]), { ...design, page });
  expect(found(body, /<w:pgSz (w:w="\d+" w:h="\d+")/g)).toEqual(Array(2).fill('w:w="15840" w:h="12240"'));
  expect(found(body, /<w:sectPr(.*?)<\/w:sectPr>/g).map((xml) => xml.includes('w:start="1"'))).toEqual([
    false,
    true,
  ]);
});
