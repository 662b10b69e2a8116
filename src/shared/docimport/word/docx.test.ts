import { constants, deflateRawSync } from 'node:zlib';
import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { readDocx } from './docx';

const run = (text: string, format = '') => `<w:r><w:rPr>${format}</w:rPr><w:t>${text}</w:t></w:r>`;
const p = (content: string, properties = '') => `<w:p><w:pPr>${properties}</w:pPr>${content}</w:p>`;
const style = (id: string) => `<w:pStyle w:val="${id}"/>`;
const item = (id: number, level = 0) =>
  `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${id}"/></w:numPr>`;
const sized = (id: string, points: number) =>
  picture(id).replace('<w:r>', `<w:r><wp:extent cx="${points * 12_700}" cy="${points * 12_700}"/>`);
const picture = (id: string, crop = '') =>
  `<w:r><pic:blipFill><a:blip r:embed="${id}"/><a:srcRect ${crop}/></pic:blipFill></w:r>`;

function read(...body: string[]) {
  const parts = {
    'word/document.xml': `<w:document><w:body>${body.join('')}</w:body></w:document>`,
    'word/styles.xml': `<w:style w:styleId="T"><w:name w:val="Title"/></w:style>
      <w:style w:styleId="__proto__"><w:pPr><w:outlineLvl w:val="2"/></w:pPr></w:style>
      <w:style><w:name w:val="Title"/><w:rPr><w:vanish/></w:rPr></w:style>
      <w:style w:styleId="C"><w:name w:val="toc 1"/></w:style>
      <w:style w:styleId="F"><w:name w:val="Caption"/></w:style>
      <w:style w:styleId="L"><w:pPr>${item(1)}</w:pPr></w:style>
      <w:style w:styleId="Own L"><w:basedOn w:val="Sub L"/></w:style>
      <w:style w:styleId="Sub L"><w:basedOn w:val="L"/><w:pPr><w:numPr><w:ilvl w:val="1"/></w:numPr></w:pPr></w:style>
      <w:style w:styleId="Own T"><w:basedOn w:val="T"/></w:style>
      <w:style w:styleId="Sub T"><w:name w:val="Subtitle"/><w:basedOn w:val="T"/></w:style>
      <w:style w:styleId="Body"><w:basedOn w:val="__proto__"/><w:pPr><w:outlineLvl w:val="9"/></w:pPr></w:style>
      <w:style w:styleId="H"><w:basedOn w:val="H"/><w:rPr><w:vanish/></w:rPr></w:style>
      <w:style w:styleId="Secret"><w:rPr><w:highlight w:val="black"/></w:rPr></w:style>
      <w:style w:styleId="Light"><w:rPr><w:color w:val="FFFFFF"/></w:rPr></w:style>
      <w:style w:styleId="Own H"><w:basedOn w:val="H"/></w:style>`,
    'word/numbering.xml': `<w:num w:numId="1"><w:abstractNumId w:val="7"/></w:num>
      <w:abstractNum w:abstractNumId="7"><w:lvl w:ilvl="1"><w:numFmt w:val="bullet"/></w:lvl></w:abstractNum>
      <w:num w:numId="2"><w:abstractNumId w:val="7"/>
        <w:lvlOverride w:ilvl="0"><w:lvl w:ilvl="0"><w:numFmt w:val="bullet"/></w:lvl></w:lvlOverride></w:num>
      <w:num w:numId="3"><w:abstractNumId w:val="8"/></w:num>
      <w:abstractNum w:abstractNumId="8"><w:numStyleLink w:val="Bullets"/></w:abstractNum>
      <w:abstractNum w:abstractNumId="9"><w:styleLink w:val="Bullets"/>
        <w:lvl w:ilvl="0"><w:numFmt w:val="bullet"/></w:lvl></w:abstractNum>`,
    'word/_rels/document.xml.rels': `<Relationship Id="a" Target="media/a.tmp"/>
      <Relationship Id="same" Target="/word/media/a.tmp"/><Relationship Id="emf" Target="media/b.emf"/>
      <Relationship Id="web" Target="https://example.com/a" TargetMode="External"/>`,
    'word/media/a.tmp': 'GIF89a',
    'word/media/b.emf': 'emf',
  };
  return readDocx(
    zipSync(Object.fromEntries(Object.entries(parts).map(([name, text]) => [name, strToU8(text)]))),
  );
}

test('styles and numberings give headings and list items, and leave out the contents', async () => {
  const listed = [style('L'), item(1, 1), item(9), item(2), item(2, 1), style('L') + item(0)];
  const properties = [style('C'), style('T'), style('__proto__'), ...listed];
  const { blocks } = await read(...properties.map((one) => p(run('x'), one)));
  expect(blocks.map((block) => ('level' in block ? block.level : 'list' in block && block.list))).toEqual([
    0,
    3,
    { ordered: true, level: 0 },
    { ordered: false, level: 1 },
    { ordered: true, level: 0 },
    { ordered: false, level: 0 },
    { ordered: false, level: 1 },
    false,
  ]);
});

test('a style has the heading, list and level of the style that it is based on', async () => {
  const properties = [style('Own T'), style('Own L'), item(3), style('Sub T'), style('Body')];
  const { blocks } = await read(...properties.map((one) => p(run('x'), one)));
  expect(blocks).toMatchObject([
    { kind: 'heading', level: 0 },
    { list: { ordered: false, level: 1 } },
    { list: { ordered: false, level: 0 } },
    { kind: 'para' },
    { kind: 'para' },
  ]);
});

test('hidden text and pictures are left out', async () => {
  const hidden = ['<w:vanish/>', '<w:rStyle w:val="Own H"/>'];
  const { blocks, images } = await read(
    p(run('Sign in') + hidden.map((format) => run(' ZEBRA', format)).join(''), '<w:rPr><w:vanish/></w:rPr>'),
    p(run('QUARTZ') + run('Shown', '<w:vanish w:val="0"/>') + picture('a'), style('Own H')),
    p(`<w:r><wp:anchor><wp:docPr hidden="1"/>${picture('a')}</wp:anchor></w:r>`),
  );
  expect(blocks).toMatchObject([{ text: 'Sign in' }, { text: 'Shown' }]);
  expect(images).toEqual([]);
});

test('captions are marked', async () => {
  const { blocks } = await read(p(run('Figure 1'), style('F')));
  expect(blocks).toMatchObject([{ text: 'Figure 1', caption: true }]);
});

test('text keeps its formatting and reads as if all tracked changes were accepted', async () => {
  const changes = ['del', 'ins', 'moveFrom', 'moveTo'].map((tag) => `<w:${tag}>${run(` ${tag}`)}</w:${tag}>`);
  const { blocks } = await read(
    p(`${run('&lt;a', '<w:b/><w:i/>')}<w:r><w:br/></w:r>${run('b', '<w:b w:val="off"/>')}`),
    `<w:tbl><w:tr><w:tc>${p(changes.join(''))}</w:tc></w:tr></w:tbl>`,
  );
  expect(blocks).toEqual([
    { kind: 'para', text: '<a\nb', html: '<p><em><strong>&lt;a</strong></em><br>b</p>' },
    { kind: 'para', text: ' ins moveTo', html: '<p>ins moveTo</p>' },
  ]);
});

test('text is read in whatever it is wrapped', async () => {
  const wrapped = (content: string, ...tags: string[]) =>
    tags.map((tag) => `<w:${tag}>${content}</w:${tag}>`).join('');
  const text = wrapped(run('x'), 'bdo', 'dir', 'customXml', 'smartTag', 'hyperlink', 'fldSimple');
  const { blocks } = await read(wrapped(p(text), 'customXml', 'sdtContent'));
  expect(blocks).toMatchObject([{ text: 'xxxxxx' }, { text: 'xxxxxx' }]);
});

test('where the first column of a table counts its screenshots, each row is a step', async () => {
  const table = (...rows: string[][]) => {
    const cells = rows.map((row) => row.map((cell) => `<w:tc>${cell}</w:tc>`).join(''));
    return `<w:tbl>${cells.map((row) => `<w:tr>${row}</w:tr>`).join('')}</w:tbl>`;
  };
  const [shot, text] = [p(picture('a')), (words: string) => p(run(words))];
  const { blocks } = await read(
    table([text('Step'), text('Action')], [text('1.'), shot, text('Go')], [text('Step 2'), text('Stop')]),
    table([text('1'), text('Port')], [text('2'), text('Host')]),
    table([text('25'), shot], [text('80'), shot]),
    table([text('No.'), text('Do')], [p('', item(9)), text('Go'), shot], [p('', item(9)), text('Stop')]),
  );
  const outline = blocks.map((block) =>
    block.kind === 'image' ? block.image : 'list' in block ? `+ ${block.text}` : block.text,
  );
  expect(outline).toEqual([
    ...['Step', 'Action', '+ Go', 0, '+ Stop'],
    ...['1', 'Port', '2', 'Host'],
    ...['25', 0, '80', 0],
    ...['No.', 'Do', '+ Go', 0, '+ Stop'],
  ]);
});

test('hyphens that do not break and the signs of symbol fonts are text', async () => {
  const sign = (font: string, place: string) => `<w:sym w:font="${font}" w:char="${place}"/>`;
  const { blocks } = await read(
    p(
      `<w:r><w:t>E</w:t><w:noBreakHyphen/><w:t>mail </w:t>${sign('Wingdings', 'F0E0')}${sign('Own', 'F0E0')}</w:r>`,
    ),
    p(
      `<w:r>${['F0A3', 'F0B3', 'F0B1', 'F057', 'F06D'].map((place) => sign('Symbol', place)).join('')}</w:r>`,
    ),
    p(`<w:r>${['F043', 'F054', 'F0FB', 'F0FC'].map((place) => sign('Wingdings', place)).join('')}</w:r>`),
  );
  expect(blocks).toMatchObject([{ text: 'E-mail →' }, { text: '≤≥±Ωμ' }, { text: '👍❄✗✓' }]);
});

test('exponents stay raised, and words do not', async () => {
  const raised = (text: string) => run(text, '<w:vertAlign w:val="superscript"/>');
  const { blocks } = await read(
    p(`${run('10')}${raised('-3')}${run(' m')}${raised('2')}${run(', 2')}${raised('nd')}`),
  );
  expect(blocks).toMatchObject([{ text: '10⁻³ m², 2nd', html: '<p>10⁻³ m², 2nd</p>' }]);
});

test('crossed-out text stands in descriptions only, and as such', async () => {
  const { blocks } = await read(
    p(run('Open A. ', '<w:strike/>') + run('Open B', '<w:strike w:val="0"/>') + run(' now', '<w:dstrike/>')),
    p(run('Open A', '<w:strike/>')),
  );
  expect(blocks).toEqual([{ kind: 'para', text: 'Open B', html: '<p><s>Open A. </s>Open B<s> now</s></p>' }]);
});

test('of a field within another one only the outer result is read', async () => {
  const mark = (type: string) => `<w:fldChar w:fldCharType="${type}"/>`;
  const field = (code: string, result: string) =>
    `<w:r>${mark('begin')}</w:r>${code}<w:r>${mark('separate')}</w:r>${run(result)}<w:r>${mark('end')}</w:r>`;
  const whole = `<w:r>${mark('begin')}${mark('separate')}<w:t> 4</w:t>${mark('end')}</w:r>`;
  const { blocks } = await read(p(run('To ') + field(field('', 'Leeds'), 'hall 3') + whole + run('.')));
  expect(blocks).toMatchObject([{ text: 'To hall 3 4.' }]);
});

const fill = (color: string) => `<w:shd w:val="clear" w:color="auto" w:fill="${color}"/>`;
const ink = (color: string) => `<w:color w:val="${color}"/>`;
const marker = (color: string) => `<w:highlight w:val="${color}"/>`;

test.each([
  ['the black highlighter', marker('black'), '', '', '██ ██'],
  ['the black highlighter of a style', '<w:rStyle w:val="Secret"/>', '', '', '██ ██'],
  ['another highlighter', marker('yellow') + fill('000000') + ink('000000'), '', '', 'My id'],
  ['light text under the highlighter', marker('black') + ink('FFFF00'), '', '', 'My id'],
  ['black text on black', ink('000000') + fill('000000'), '', '', '██ ██'],
  ['black text on a solid pattern', `${ink('000000')}<w:shd w:val="solid" w:color="auto"/>`, '', '', '██ ██'],
  ['black text in a black paragraph', ink('111111'), fill('1E1E1E'), '', '██ ██'],
  ['black text in a black cell', ink('000000') + fill('auto'), '', fill('000000'), '██ ██'],
  ['black text in a light paragraph of a black cell', ink('000000'), fill('EEEEEE'), fill('000000'), 'My id'],
  ['text of no given colour, which turns white', '', fill('000000'), '', 'My id'],
  ['the same in a cell', ink('auto'), '', fill('000000'), 'My id'],
  ['light text in a black paragraph', ink('DADADA'), fill('1E1E1E'), '', 'My id'],
  ['light text of a style', fill('000000'), style('Light'), '', 'My id'],
])('what can be read of %s is imported', async (_, format, paragraph, cell, text) => {
  const { blocks } = await read(
    `<w:tbl><w:tr><w:tc><w:tcPr>${cell}</w:tcPr>${p(run('My id', format), paragraph)}</w:tc></w:tr></w:tbl>`,
  );
  expect(blocks).toMatchObject([{ text, html: `<p>${text}</p>` }]);
});

test('of a word with its pronunciation only the word is read', async () => {
  const ruby = `<w:ruby><w:rt>${run('とうきょう')}</w:rt><w:rubyBase>${run('東京')}</w:rubyBase></w:ruby>`;
  const { blocks } = await read(p(`<w:r>${ruby}</w:r>${run('を選ぶ')}`));
  expect(blocks).toMatchObject([{ text: '東京を選ぶ', html: '<p>東京を選ぶ</p>' }]);
});

test('an emoji is read from its version for older programs', async () => {
  const emoji =
    '<mc:Choice><w16se:symEx w16se:char="2705"/></mc:Choice><mc:Fallback><w:t>✅</w:t></mc:Fallback>';
  const { blocks } = await read(
    p(`${run('Wait for ')}<w:r><mc:AlternateContent>${emoji}</mc:AlternateContent></w:r>`),
  );
  expect(blocks).toMatchObject([{ text: 'Wait for ✅' }]);
});

test('a drawing in versions for new and old programs gives its picture once', async () => {
  const old = '<v:imagedata r:id="same"/>';
  const versions = (choice: string) =>
    `<w:r><mc:AlternateContent><mc:Choice>${choice}</mc:Choice><mc:Fallback>${old}</mc:Fallback></mc:AlternateContent></w:r>`;
  const { blocks } = await read(p(versions(picture('a'))), p(versions(picture('emf'))));
  expect(blocks).toEqual([0, 0].map((image) => ({ kind: 'image', image })));
});

test('a caption is read with the picture in its text box, but no other text box', async () => {
  const box = (...content: string[]) => `<w:r><w:txbxContent>${content.join('')}</w:txbxContent></w:r>`;
  const { blocks } = await read(p(box(p(picture('a') + run('Figure 1')))), p(box(p(run('Label')))));
  expect(blocks).toMatchObject([{ text: 'Figure 1' }, { kind: 'image', image: 0 }]);
});

test('icons between the words of a sentence are left out', async () => {
  const old = '<w:r><v:shape style="width:12pt;height:12pt"><v:imagedata r:id="a"/></v:shape></w:r>';
  const { blocks } = await read(
    p(run('Press') + sized('a', 12) + old),
    p(sized('a', 12)),
    p(run('Look') + sized('a', 90)),
  );
  expect(blocks.map((block) => ('text' in block ? block.text : block.image))).toEqual([
    'Press',
    0,
    'Look',
    0,
  ]);
});

test('a picture is kept once for each crop', async () => {
  const { blocks, images } = await read(
    p(['a', 'same', 'emf', 'constructor'].map((id) => picture(id)).join(''), style('T')),
    p(picture('a', 'l="25000" b="-100"')),
    p('<w:r><v:imagedata r:id="a" cropleft="16384f"/></w:r>'),
  );
  expect(blocks).toEqual([0, 0, 1, 1].map((image) => ({ kind: 'image', image })));
  expect(images.map(({ edits }) => edits?.crop)).toEqual([
    undefined,
    { left: 0.25, top: 0, right: 0, bottom: 0 },
  ]);
});

const frame = (x: number, y: number, width: number, height: number, attributes = '') =>
  `<a:xfrm ${attributes}><a:off x="${x}" y="${y}"/><a:ext cx="${width}" cy="${height}"/>
    <a:chOff x="0" y="0"/><a:chExt cx="10" cy="10"/></a:xfrm>`;
const shape = (
  place: string,
  fill = '<a:solidFill><a:srgbClr val="112233"/></a:solidFill>',
  preset = 'rect',
) =>
  `<wps:wsp><wps:spPr>${place}<a:prstGeom prst="${preset}"/>${fill}</wps:spPr>
    <wps:style><a:fillRef idx="1"><a:schemeClr val="bg1"/></a:fillRef></wps:style></wps:wsp>`;
const grouped = (attributes: string, ...shapes: string[]) =>
  `<w:r><wpg:wgp>${shape(frame(0, 0, 900, 900))}<pic:pic><pic:blipFill><a:blip r:embed="a"/></pic:blipFill>
    <pic:spPr>${frame(100, 100, 200, 100, attributes)}</pic:spPr></pic:pic>${shapes.join('')}</wpg:wgp></w:r>`;

test('a picture stays turned, flipped and covered by the shapes that are grouped with it', async () => {
  const scaled = `<wpg:grpSp><wpg:grpSpPr>${frame(100, 100, 100, 100)}</wpg:grpSpPr>${shape(frame(5, 0, 5, 10), '', 'ellipse')}</wpg:grpSp>`;
  const { images, leftOut } = await read(
    p(grouped('', shape(frame(150, 125, 100, 50)), scaled)),
    // Its box is now 100 wide and 200 high, around the same centre.
    p(grouped('rot="-5400000" flipV="1"', shape(frame(125, 100, 50, 100, 'rot="5400000"')))),
  );
  const box = { color: '#112233ff', ellipse: false };
  const near = (number: number) => expect.closeTo(number) as number;
  expect(images.map(({ edits }) => edits)).toEqual([
    {
      covers: [
        { x: 0.25, y: 0.25, width: 0.5, height: 0.5, ...box },
        { x: 0.25, y: 0, width: 0.25, height: 1, color: '#ffffffff', ellipse: true },
      ],
    },
    {
      flip: { across: false, down: true },
      quarterTurns: 3,
      covers: [{ x: near(-0.5), y: near(0.375), width: near(1), height: near(0.25), ...box }],
    },
  ]);
  expect(leftOut).toBe('Left out: drawn shapes. Anything that a shape hid can be seen now.');
});

const link = (text: string) => `<w:hyperlink r:id="web">${run(text)}</w:hyperlink>`;
const old = (inner: string, attributes = '') => `<w:r><v:rect ${attributes}>${inner}</v:rect></w:r>`;
const inFront = (attributes: string, wrap: string) =>
  `<w:r><wp:anchor ${attributes}>${wrap}${picture('a')}</wp:anchor></w:r>`;
const patch = (x: number) => `<pic:pic><pic:spPr>${frame(x, 125, 100, 50)}</pic:spPr></pic:pic>`;
const unseen = ' Anything that a shape hid can be seen now.';

test.each([
  ['', link('See example.com/a') + old('', 'o:hr="t"') + old('<v:imagedata r:id="a"/>')],
  [
    '',
    `<w:del><w:r><w:footnoteReference/></w:r></w:del>${grouped('').replace(/<wps:wsp>.*?<\/wps:wsp>/s, '')}`,
  ],
  ['Left out: the addresses of links and equations.', `${link('here')}<m:oMath/>`],
  ['Left out: footnotes, endnotes and charts.', '<w:footnoteReference/><w:endnoteReference/><c:chart/>'],
  ['Left out: some pictures.', picture('a') + picture('emf')],
  ['Left out: drawn shapes.', old('', 'filled="f"') + shape(frame(0, 0, 9, 9), '<a:noFill/>')],
  [`Left out: drawn shapes.${unseen}`, shape(frame(0, 0, 9, 9), '', 'leftArrow')],
  [unseen.trim(), inFront('behindDoc="0"', '<wp:wrapNone/>')],
  ['', inFront('behindDoc="1"', '<wp:wrapNone/>') + inFront('', '<wp:wrapSquare/>')],
  [unseen.trim(), old('<v:imagedata r:id="a"/>', 'style="position:absolute;z-index:1"')],
  [unseen.trim(), grouped('', patch(150)).replace(/<wps:wsp>.*?<\/wps:wsp>/s, '')],
  ['', grouped('', patch(300)).replace(/<wps:wsp>.*?<\/wps:wsp>/s, '')],
  [`Left out: text boxes.${unseen}`, old(`<w:txbxContent>${p(run('Label'))}</w:txbxContent>`)],
])('"%s" is said of a document', async (sentence, content) => {
  expect((await read(p(content))).leftOut ?? '').toBe(sentence);
});

test('a picture comes before those that lie on it', async () => {
  const above = inFront('', '<wp:wrapNone/>').replace('<a:srcRect ', '<a:srcRect l="25000"');
  const { images } = await read(p(above + picture('a')));
  expect(images.map(({ edits }) => edits?.crop?.left)).toEqual([undefined, 0.25]);
});

test('the parts of a package are found wherever it keeps them', async () => {
  const relationship = (type: string, target: string) =>
    `<Relationship Id="${type}" Type="http://example.com/${type}" Target="${target}"/>`;
  const parts = {
    '_rels/.rels':
      relationship('officeDocument', '/doc/main2.xml') + relationship('core-properties', 'c.xml'),
    'c.xml': '<dc:title>Print</dc:title>',
    'doc/_rels/main2.xml.rels':
      relationship('styles', './styles2.xml') + relationship('image', 'media/a.gif'),
    'doc/styles2.xml': '<w:style w:styleId="Own"><w:name w:val="heading 2"/></w:style>',
    'doc/main2.xml': `<w:body>${p(run('Go'), style('Own'))}${p(picture('image'))}</w:body>`,
    'doc/media/a.gif': 'GIF89a',
  };
  const files = Object.entries(parts).map(([name, text]) => [name, strToU8(text)]);
  expect(await readDocx(zipSync(Object.fromEntries(files)))).toMatchObject({
    title: 'Print',
    blocks: [{ level: 2, text: 'Go' }, { kind: 'image' }],
  });
});

/** A package whose main part is `deflated` and claims to unpack to `declared` bytes. */
function claiming(declared: number, deflated: Uint8Array): Uint8Array {
  const zip = Buffer.from(zipSync({ 'word/document.xml': deflated }, { level: 0 }));
  const entry = zip.lastIndexOf('PK\x01\x02');
  zip.writeUInt16LE(8, entry + 10);
  zip.writeUInt32LE(declared, entry + 24);
  return zip;
}

const megabyte = deflateRawSync(Buffer.alloc(1 << 20), { finishFlush: constants.Z_FULL_FLUSH });
const tooLarge = 'This Word document is too large to import.';
const notWord = 'This file isn’t a Word document (.docx)';

test.each([
  ['declares 1 KB and holds 5 GB', claiming(1024, Buffer.concat(Array(5120).fill(megabyte))), tooLarge],
  ['declares 65 MB', claiming(65 << 20, deflateRawSync('<a/>')), tooLarge],
  ['breaks off', claiming(1 << 20, megabyte), notWord],
  ['is text', strToU8('Hello'), notWord],
  ['is another archive', zipSync({ 'a.txt': strToU8('Hello') }), notWord],
  ['has no body', zipSync({ 'word/document.xml': strToU8('<workbook/>') }), notWord],
  ['nests too deeply', claiming(1500, deflateRawSync('<a>'.repeat(500))), 'may be damaged or too complex.'],
])('a file that %s is refused', async (_, bytes, message) => {
  await expect(readDocx(bytes)).rejects.toThrow(message);
});
