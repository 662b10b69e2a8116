import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { Paragraph, TextRun } from 'docx';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import { AiProvider } from '../support/aiProvider';
import { eventually } from '../support/eventually';
import { howToDocument, listItem, picture, savedByOffice } from '../support/howToDocument';
import { App } from './app';
import { Desktop, whenFileEnds } from './desktop';

const TITLE = 'Turn a document into a guide';

let desktop: Desktop;
let app: App;
let page: Page;

const dialog = () => page.getByRole('dialog', { name: TITLE });
const press = (name: string) =>
  page.getByRole('dialog').last().getByRole('button', { name, exact: true }).click();
const filled = (background: string) =>
  sharp({ create: { width: 800, height: 450, channels: 3, background } })
    .png()
    .toBuffer();
const heading = (text: string) => new Paragraph({ text, heading: 'Heading2' });

async function drop(path: string): Promise<void> {
  await page.getByRole('button', { name: 'All guides' }).click();
  const dataTransfer = await page.evaluateHandle(
    ({ name, bytes }) => {
      const transfer = new DataTransfer();
      transfer.items.add(new File([new Uint8Array(bytes)], name));
      return transfer;
    },
    { name: basename(path), bytes: [...readFileSync(path)] },
  );
  await page.locator('.library').dispatchEvent('drop', { dataTransfer });
}

/** Accepts the draft, and returns the guide's steps and picture files. */
async function createGuide() {
  await page.getByRole('button', { name: 'Create guide' }).dblclick();
  await page.waitForURL(/#\/guide\//);
  const id = /guide\/([\w-]+)/.exec(page.url())![1]!;
  const steps = await page.evaluate((guideId) => api.steps.list(guideId), id);
  const folder = join(app.userData, 'data/guides', id);
  const files = readdirSync(folder).map((name) => join(folder, name));
  const pictures = steps.map(({ imagePath }) => files.find((file) => basename(file) === imagePath));
  return { steps, files, pictures };
}

async function mainColour(file: string | Buffer | undefined): Promise<string> {
  const { r, g, b } = (await sharp(file).stats()).dominant;
  return r > g && r > b ? 'red' : b > g ? 'blue' : 'other';
}

beforeAll(async () => {
  desktop = await Desktop.start();
  app = App.start(desktop);
  page = await app.page();
});

test('a chosen Word file gives sections, steps, a substep, a callout and one file per picture', async () => {
  const screen = await filled('#2255dd');
  const parts = unzipSync(
    await howToDocument([
      new Paragraph({ text: 'Reset a password', heading: 'Title' }),
      heading('Sign in'),
      listItem('Open the portal.'),
      picture(screen),
      listItem('Enter your name', 1),
      new Paragraph('Warning:'),
      new Paragraph('Never share it.'),
      heading('Change it'),
      listItem('Press Reset'),
      picture(screen),
      listItem('Check the result'),
      picture(await filled('#dd2222')),
    ]),
  );
  const cropLast = strFromU8(parts['word/document.xml']!).replace(
    /(.*)<a:srcRect/s,
    '$1<a:srcRect l="25000"',
  );
  const docx = zipSync({ ...parts, 'word/document.xml': strToU8(cropLast) });
  const path = savedByOffice(docx, desktop.folder, 'reset.docx');

  await page.getByRole('button', { name: 'Import', exact: true }).click();
  await page.getByRole('menuitem', { name: 'Word, PDF or screen recording…' }).click();
  await expect.poll(() => desktop.focusedWindow()).toBe(TITLE);
  // The file dialog ignores keys until it has read its folder.
  await eventually(async () => {
    // Once it has closed, the keys would go to the page.
    if ((await desktop.focusedWindow()) !== TITLE) return;
    await desktop.press('ctrl+l', 'ctrl+a');
    await desktop.type(path);
    await desktop.press('Return');
    await expect.poll(() => desktop.focusedWindow(), { timeout: 3000 }).not.toBe(TITLE);
  });
  await dialog().getByText('Found 4 steps, 3 screenshots').waitFor();
  await desktop.screenshot('import-word');
  const { steps, files, pictures } = await createGuide();
  await page.getByText('Created “Reset a password” with 4 steps').waitFor();
  const outline = steps.map(
    ({ title, parentId, settings }) => `${settings.contentBlock ? '# ' : parentId ? '  ' : ''}${title}`,
  );
  expect(outline).toEqual([
    '# Sign in',
    'Open the portal',
    '  Enter your name',
    '# Change it',
    'Press Reset',
    'Check the result',
  ]);
  expect(steps[2]!.settings.textBlocks).toMatchObject([{ type: 'warning', description: 'Never share it.' }]);
  expect(files).toHaveLength(2);
  expect(await sharp(pictures[5]).metadata()).toMatchObject({ width: 600, height: 450 });
});

test('pictures of a Word file arrive turned, flipped and covered as Word shows them', async () => {
  const quarter = (background: string) =>
    sharp({ create: { width: 200, height: 100, channels: 3, background } })
      .png()
      .toBuffer();
  const photo = await sharp({ create: { width: 400, height: 200, channels: 3, background: '#ff0000' } })
    .composite([
      { input: await quarter('#0000ff'), left: 200, top: 0 },
      { input: await quarter('#00ff00'), left: 0, top: 100 },
      { input: await quarter('#ffff00'), left: 200, top: 100 },
    ])
    // Word does not look at how the camera was held.
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer();
  const frame = (x: number, y: number, cx: number, cy: number, turned = '') =>
    `<a:xfrm ${turned}><a:off x="${x}" y="${y}"/><a:ext cx="${cx}" cy="${cy}"/></a:xfrm>`;
  // The picture's frame is that before the turn around its centre.
  const xml = `<w:body><w:p><w:r><wpg:wgp>
      <pic:pic><pic:blipFill><a:blip r:embed="a"/></pic:blipFill>
        <pic:spPr>${frame(0, 0, 400, 200, 'rot="5400000" flipH="1"')}</pic:spPr></pic:pic>
      <wps:wsp><wps:spPr>${frame(200, -100, 100, 200)}<a:prstGeom prst="rect"/>
        <a:solidFill><a:srgbClr val="000000"/></a:solidFill></wps:spPr></wps:wsp>
    </wpg:wgp></w:r></w:p></w:body>`;
  const path = join(desktop.folder, 'turned.docx');
  const files = {
    'word/document.xml': strToU8(xml),
    'word/_rels/document.xml.rels': strToU8('<Relationship Id="a" Target="media/a.jpg"/>'),
    'word/media/a.jpg': new Uint8Array(photo),
  };
  writeFileSync(path, zipSync(files));
  await drop(path);
  await dialog().getByText('Found 1 step, 1 screenshot').waitFor();
  const { pictures } = await createGuide();
  const { data, info } = await sharp(pictures[0]).removeAlpha().raw().toBuffer({ resolveWithObject: true });
  expect([info.width, info.height]).toEqual([200, 400]);
  const colours = [50, 150].flatMap((x) =>
    [100, 300].map((y) => [...data.subarray(3 * (y * 200 + x)).subarray(0, 3)].map((level) => level > 127)),
  );
  expect(colours).toEqual([
    [true, true, false],
    [false, true, false],
    [false, false, false],
    [true, false, false],
  ]);
});

test('a PDF loses its page numbers and logo, and keeps the bold heading of its first page', async () => {
  const screens = await Promise.all([1, 2, 3, 4, 5].map((n) => filled(`#2255d${n}`)));
  const pages = screens.flatMap((screen, index) => [
    new Paragraph({
      text: `Step ${index + 1}: Open portal.example.com/${index + 1}`,
      pageBreakBefore: index > 0,
    }),
    picture(screen),
  ]);
  const bold = new Paragraph({ children: [new TextRun({ text: 'Getting in', bold: true })] });
  const docx = await howToDocument([bold, ...pages], await filled('#dd2222'));
  await drop(savedByOffice(docx, desktop.folder, 'portal.pdf'));
  await dialog().getByText('Found 5 steps, 5 screenshots').waitFor();
  expect(await page.getByLabel('Guide title').inputValue()).toBe('Getting in');
  const { steps, pictures } = await createGuide();
  expect(steps.map(({ title, description }) => title + description)).toEqual(
    [1, 2, 3, 4, 5].map((n) => `Open portal.example.com/${n}`),
  );
  expect(await Promise.all(pictures.map(mainColour))).toEqual(Array(5).fill('blue'));
});

/** PDF.js finds the objects without a table of their places. */
function writePdf(name: string, objects: string[]): string {
  const path = join(desktop.folder, name);
  const body = objects.map((object, index) => `${index + 1} 0 obj ${object} endobj`);
  writeFileSync(path, ['%PDF-1.4', ...body, 'trailer <</Root 1 0 R>>'].join('\n'));
  return path;
}

const stream = (content: string, entries = '') =>
  `<<${entries}/Length ${content.length}>> stream\n${content}\nendstream`;

test('a PDF with Japanese text that has no Unicode, a link, a cropped picture and a damaged one', async () => {
  const red = [
    'ff4fff51002f0000000000080000000800000000000000000000000800000008000000000000000000030f01010f01010f0101',
    'ff52000c00000001010304040001ff5c000d4080888890888890888890ff90000a0000000000260001ff93c7fe0c0605f24f80',
    'dff890180341d7808080808080808080ffd9>',
  ].join('');
  const jpeg2000 =
    '/Type/XObject/Subtype/Image/Width 8/Height 8/BitsPerComponent 8/ColorSpace/DeviceRGB/Filter[/ASCIIHexDecode/JPXDecode]';
  const path = writePdf('japanese.pdf', [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Count 1/Kids[3 0 R]>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>/XObject<</A 7 0 R/B 8 0 R>>>>/Annots[10 0 R]>>',
    stream(
      'BT/F 12 Tf 50 700 Td<312E2090D482C68D95>Tj ET q 50 550 200 50 re W n 200 0 0 100 50 550 cm/A Do Q q 200 0 0 100 50 400 cm/B Do Q',
    ),
    '<</Type/Font/Subtype/Type0/BaseFont/Ryumin-Light/Encoding/90ms-RKSJ-H/DescendantFonts[6 0 R]>>',
    '<</Type/Font/Subtype/CIDFontType0/BaseFont/Ryumin-Light/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>/FontDescriptor 9 0 R>>',
    stream(red, jpeg2000),
    stream(red.slice(200), jpeg2000),
    '<</Type/FontDescriptor/FontName/Ryumin-Light/Flags 4>>',
    '<</Type/Annot/Subtype/Link/Rect[50 690 150 715]/A<</S/URI/URI(https://acme.example/form)>>>>',
  ]);
  await drop(path);
  await dialog().getByText('Found 1 step, 1 screenshot').waitFor();
  await dialog().getByText('1 picture couldn’t be read. Left out: the addresses of links.').waitFor();
  const { steps, pictures } = await createGuide();
  expect(steps.map(({ title }) => title)).toEqual(['赤と黒']);
  expect(await mainColour(pictures[0])).toBe('red');
  expect(await sharp(pictures[0]).metadata()).toMatchObject({ width: 600, height: 150 });
});

test('strips of one picture in a PDF are joined, but not with another figure or a picture of other pixels', async () => {
  const image = (width: number) =>
    stream(
      `${'80'.repeat(width)}>`,
      `/Type/XObject/Subtype/Image/Width ${width}/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Filter/ASCIIHexDecode`,
    );
  const paint = (name: string, y: number) => `q 300 0 0 60 50 ${y} cm/${name} Do Q`;
  const path = writePdf('strips.pdf', [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Count 1/Kids[3 0 R]>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</XObject<</A 5 0 R/B 6 0 R>>>>>>',
    stream(
      `/Figure<</MCID 0>>BDC ${paint('A', 700)} ${paint('A', 640)} EMC
      /Figure<</MCID 1>>BDC ${paint('A', 580)} ${paint('B', 520)} EMC`,
    ),
    image(8),
    image(9),
  ]);
  await drop(path);
  await dialog().getByText('3 screenshots').waitFor();
  await press('Cancel');
});

test('the tags of a PDF tell the layers that are switched off, and list items whose dots are drawn', async () => {
  const text = (words: string, y: number, x = 50) => `BT/F 12 Tf ${x} ${y} Td(${words})Tj ET`;
  const label = (words: string) => `/Lbl<</MCID 0>>BDC ${words} EMC`;
  const paint = (name: string, y: number) => `q 300 0 0 100 50 ${y} cm/${name} Do Q`;
  const image = (layer: string) =>
    stream(
      '80>',
      `/Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Filter/ASCIIHexDecode${layer}`,
    );
  const path = writePdf('layers.pdf', [
    '<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[8 0 R 9 0 R]/D<</OFF[9 0 R]>>>>>>',
    '<</Type/Pages/Count 1/Kids[3 0 R]>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>/XObject<</A 6 0 R/B 7 0 R/C 10 0 R>>/Properties<</On 8 0 R/Off 9 0 R>>>>>>',
    stream(
      `/OC/On BDC ${text('1. Open the safe', 750)} EMC ${paint('A', 600)}
      /OC/Off BDC /P BMC ${text('with 4711', 735)} ${text('Above the page', 900)} EMC ${paint('B', 450)} EMC
      ${text('twice.', 735)} /C Do
      ${label(`/Span BMC ${text('2.', 300)} EMC`)} ${text('Close it', 300, 65)}
      ${label('')} ${text('The door', 285, 80)} ${label('')} ${text('The window', 270, 80)}`,
    ),
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    image('/OC 8 0 R'),
    image(''),
    '<</Type/OCG/Name(Text)>>',
    '<</Type/OCG/Name(Answers)>>',
    stream(
      text('It is 4712', 705),
      '/Type/XObject/Subtype/Form/BBox[0 0 600 800]/OC 9 0 R/Resources<</Font<</F 5 0 R>>>>',
    ),
  ]);
  await drop(path);
  await dialog().getByText('Found 2 steps, 1 screenshot').waitFor();
  const { steps } = await createGuide();
  expect(steps).toMatchObject([
    { title: 'Open the safe twice', description: '' },
    { title: 'Close it', description: '<ul><li><p>The door</p></li><li><p>The window</p></li></ul>' },
  ]);
});

test.each([
  ['notes.docx', 'This file isn’t a Word document (.docx)'],
  ['notes.mp4', 'This video can’t be played. Try MP4 (H.264) or WebM.'],
  ['notes.pdf', 'Invalid PDF structure.'],
])('a text file named %s is refused', async (name, message) => {
  writeFileSync(join(desktop.folder, name), 'Only some notes.');
  await drop(join(desktop.folder, name));
  expect(await dialog().getByRole('alert').innerText()).toBe(message);
  await press('Cancel');
});

test('each click of a recording becomes a step that shows the moment before it', async () => {
  const button = { x: 1050, y: 598 };
  const place = ['--posx=500', '--posy=300', '--width=600', '--height=300'];
  // Each window closes at the click on its button, and uncovers the one before.
  for (const [label, colour] of [
    ['Send', 'red'],
    ['Next', 'blue'],
    ['Save', 'red'],
  ]) {
    const text = `--text=<span size="60000" background="${colour}">${' '.repeat(16)}</span>`;
    desktop.program('yad', `--title=${label}`, '--on-top', ...place, text, `--button=${label}:0`);
    await expect.poll(() => app.labelAt(button)).toBe(label);
  }
  await page.getByRole('button', { name: 'All guides' }).click();
  await page.getByRole('button', { name: 'Record a video' }).click();
  await press('Entire screen');
  await press('Start recording');
  const seconds = async () => Number((await page.getByRole('timer').innerText()).slice(3));
  for (let clicks = 0; clicks < 3; clicks += 1) {
    await expect.poll(seconds).toBeGreaterThanOrEqual((await seconds()) + 2);
    await desktop.click(button);
  }
  await expect.poll(seconds).toBeGreaterThanOrEqual((await seconds()) + 2);
  await press('Stop and preview');
  await page.getByLabel('Video name').waitFor();
  await desktop.screenshot('import-hand-over');
  await press('Make a guide… Beta');
  await dialog().getByText('Found 3 clicks, 3 screenshots').waitFor();
  await desktop.screenshot('import-clicks');
  const { steps, pictures } = await createGuide();
  await page.getByText('Created “Screen recording” with 3 steps').waitFor();
  expect(steps.map(({ title }) => title)).toEqual(['Click "Save"', 'Click "Next"', 'Click "Send"']);
  expect(steps[0]).toMatchObject({ click: button, annotations: [{ kind: 'click-marker' }] });
  const swatch = (file?: string) =>
    sharp(file).extract({ left: 540, top: 360, width: 20, height: 20 }).toBuffer();
  const colours = pictures.map(async (file) => mainColour(await swatch(file)));
  expect(await Promise.all(colours)).toEqual(['red', 'blue', 'red']);
  expect(existsSync(join(app.userData, 'recordings/draft'))).toBe(false);
});

test('a video with one cut gives two steps, and what is said reaches the step writer', async () => {
  const provider = await new AiProvider().start();
  whenFileEnds(() => provider.close());
  const segments = [{ start: 3, end: 4, text: 'Now it turns blue.' }];
  provider.transcript = { text: segments[0]!.text, segments: segments as never };
  await page.evaluate((ai) => api.settings.update({ ai }), provider.settings);
  const video = join(desktop.folder, 'one_cut.mp4');
  const scenes = 'color=red:d=3[a];color=blue:d=3[b];[a][b]concat[out0];sine=440:d=6[out1]';
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', scenes, '-pix_fmt', 'yuv420p', video]);

  await drop(video);
  await dialog().getByText('Found 2 steps, 2 screenshots').waitFor();
  await page.getByLabel('Guide title').fill('Typed');
  await page.getByLabel('Sensitivity').selectOption('Fewer steps (big changes only)');
  await expect.poll(() => page.getByLabel('Guide title').inputValue()).toBe('one cut');
  await desktop.screenshot('import-video');
  const { pictures } = await createGuide();
  expect(await Promise.all(pictures.map(mainColour))).toEqual(['red', 'blue']);
  provider.answer = () => '{"title": "Look"}';
  await press('Write 2 steps');
  const told = (step: number) => provider.asked.find(({ text }) => text.includes(`step ${step}.`))?.text;
  await page.getByText('2 suggestions ready.').waitFor();
  expect(told(2)).toContain('Now it turns blue.');
  expect(told(1)).not.toContain('Now it turns blue.');
  const sound = (await provider.received('POST */transcriptions')[0]!.form()).get('file') as File;
  const length = String(execFileSync('soxi', ['-D', '-'], { input: Buffer.from(await sound.arrayBuffer()) }));
  expect(Number(length)).toBeCloseTo(6, 0);
});
