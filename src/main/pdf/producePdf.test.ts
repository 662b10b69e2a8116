import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ExportJob } from '@shared/export/job';
import type { PdfSettings } from '@shared/export/pdfSettings';
import { renderTemplatePdf } from '@shared/export/print/renderTemplatePdf';
import { emptySop, type SopInfo } from '@shared/export/sop';
import type { BandZone, DocumentTemplate } from '@shared/export/template';
import { BUILT_IN_TEMPLATES } from '@shared/export/template/builtInTemplates';
import { sections } from '@shared/export/template/parts';
import { testDocument } from '@shared/export/testGuide';
import type { Size } from '@shared/geometry';
import { type Browser, chromium } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { picker } from '../../../test/support/cloudService/unsteady';
import { testFolder } from '../db/testLibrary';
import { writeAll } from '../export/files';
import { fitScript } from './fitPictures';
import { producePdf } from './producePdf';

const [modern] = BUILT_IN_TEMPLATES as [DocumentTemplate];
let browser: Browser;
let folder: string;

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
});
afterAll(() => browser.close());
beforeEach(() => {
  folder = testFolder();
});

async function print(path: string, settings: PdfSettings): Promise<Uint8Array> {
  const { pageSize } = settings;
  const page = await browser.newPage({ javaScriptEnabled: false });
  await page.goto(`file://${path}`);
  await page.evaluate(fitScript(settings));
  const inches = ([side, length]: [string, number]) => [side, `${length}in`];
  const pdf = await page.pdf({
    ...Object.fromEntries(Object.entries(pageSize).map(inches)),
    margin: Object.fromEntries(Object.entries(settings.margins ?? {}).map(inches)),
    displayHeaderFooter: settings.displayHeaderFooter,
    headerTemplate: settings.header,
    footerTemplate: settings.footer,
    printBackground: true,
    outline: true,
    tagged: true,
  });
  await page.close();
  return pdf;
}

interface Production {
  settings?: Partial<PdfSettings>;
  /** The pictures of the first steps. */
  pictures?: Buffer[];
  /** The places of text sections that are only a title. */
  headings?: number[];
  /** The places of sub-steps of the step before them. */
  subSteps?: number[];
  /** The text of every step, or of one after the other. */
  description?: string | string[];
  /** One per step unless false. */
  pageBreaks?: boolean;
  sop?: Partial<SopInfo>;
  printer?: typeof print;
}

/** Prints a guide of these steps in the design; answers the file. */
async function produce(
  template: DocumentTemplate,
  titles: string[],
  {
    settings,
    pictures = [],
    headings = [],
    subSteps = [],
    description = '',
    pageBreaks = true,
    sop,
    printer = print,
  }: Production = {},
) {
  const steps = titles.map((title, index) => ({
    id: `s${index}`,
    title,
    parentId: subSteps.includes(index) ? `s${index - 1}` : null,
    description: typeof description === 'string' ? description : description[index]!,
    settings: { forceNewPage: pageBreaks, contentBlock: headings.includes(index) },
    imagePath: pictures[index] ? `${index}.png` : null,
  }));
  const sizes = await Promise.all(pictures.map((picture) => sharp(picture).metadata()));
  const pages = renderTemplatePdf({
    doc: testDocument(steps, {
      image: ({ imagePath, orderIndex }) =>
        imagePath ? { name: `images/${imagePath}`, ...(sizes[orderIndex] as Size) } : null,
    }),
    template,
    sop: { ...emptySop, ...sop },
    values: {},
    imageSrc: ({ name }) => name,
  });
  const files = [
    { path: 'index.html', data: pages.body },
    { path: 'cover.html', data: pages.cover ?? '' },
    ...pictures.map((data, index) => ({ path: `images/${index}.png`, data })),
  ];
  await writeAll(folder, files);
  const pdf = { ...pages.settings, ...(pages.cover && { cover: 'cover.html' }), ...settings };
  const job: ExportJob = { format: 'pdf', target: { dir: '', name: '' }, files, main: 'index.html', pdf };
  const bytes = await producePdf(folder, job, printer);
  const path = join(folder, 'guide.pdf');
  writeFileSync(path, bytes);
  return path;
}

const textOf = (pdf: string, page: number) =>
  execFileSync('pdftotext', ['-layout', '-f', `${page}`, '-l', `${page}`, pdf, '-'], { encoding: 'utf8' });

/** Returns the last page that holds a text. */
function pageFinder(pdf: string) {
  const pages = execFileSync('pdftotext', [pdf, '-'], { encoding: 'utf8' }).split('\f');
  return (text: string) => pages.findLastIndex((page) => page.includes(text)) + 1;
}

/** The page of each picture. */
function picturePages(pdf: string): number[] {
  const list = execFileSync('pdfimages', ['-list', pdf], { encoding: 'utf8' });
  return [...list.matchAll(/^ +(\d+) +\d+ +image/gm)].map(([, page]) => Number(page));
}

/** The colour at a place of a page, in points from the top left; negative ones count from the other edge. */
async function colorAt(pdf: string, page: number, x: number, y: number): Promise<string> {
  const only = ['-f', `${page}`, '-l', `${page}`];
  const info = execFileSync('pdfinfo', [...only, pdf], { encoding: 'utf8' });
  const [, width, height] = /size: +([\d.]+) x ([\d.]+) pts/.exec(info)!.map(Number) as [0, number, number];
  // Fine enough to see a hairline.
  const pixel = (at: number, length: number) => String(Math.floor((at < 0 ? length + at : at) * 10));
  const place = ['-x', pixel(x, width), '-y', pixel(y, height), '-W', '1', '-H', '1'];
  const png = execFileSync('pdftoppm', ['-r', '720', '-png', ...only, ...place, pdf]);
  return `#${(await sharp(png).removeAlpha().raw().toBuffer()).toString('hex')}`;
}

test('background, border and watermark lie on every page, and reach its edges', async () => {
  const { page, cover } = modern;
  const path = await produce(
    {
      ...modern,
      page: {
        ...page,
        background: '#ffeedd',
        border: { style: 'solid', width: 8, color: '#ff0000', inset: 10, radius: 0 },
        watermark: { ...page.watermark, text: 'SECRET 漢', angle: 0 },
      },
      cover: { ...cover, elements: [], background: '#0000ff', pageBorder: true },
    },
    ['One'],
  );
  for (const [number, background] of [
    [1, '#0000ff'],
    [2, '#ffeedd'],
  ] as const) {
    for (const edge of [0, -0.2]) expect(await colorAt(path, number, edge, edge)).toBe(background);
    expect(await colorAt(path, number, 32, 400)).toBe('#ff0000');
    expect(await colorAt(path, number, -33, -33)).toBe('#ff0000');
    expect(textOf(path, number).replace(/\s/g, '')).toContain('SECRET');
  }
});

test('headings stay on the page of what follows them, however tall its picture is', async () => {
  const tall = await sharp({ create: { width: 700, height: 3000, channels: 3, background: '#ccc' } })
    .png()
    .toBuffer();
  const training = BUILT_IN_TEMPLATES.find(({ id }) => id === 'builtin-training')!;
  const long = 'Open the workspace of the northern sales region and everything in it. '.repeat(3);
  const path = await produce(training, [long, 'Part two', long], {
    headings: [1],
    pictures: [tall, tall, tall],
  });
  expect(textOf(path, 3)).toMatch(/Part two\s+2\s+Open the workspace/);
  expect(execFileSync('pdfinfo', [path], { encoding: 'utf8' })).toMatch(/^Pages: +3$/m);
});

test('on a low page a tall picture makes more room for what belongs to it', async () => {
  const phone = await sharp({ create: { width: 1080, height: 2340, channels: 3, background: '#ccc' } })
    .png()
    .toBuffer();
  const training = BUILT_IN_TEMPLATES.find(({ id }) => id === 'builtin-training')!;
  const titles = ['Part', 'Chapter', 'Section', 'Group', 'Topic', 'Step'];
  const path = await produce(training, titles, {
    headings: [0, 1, 2, 3, 4],
    pictures: titles.map(() => phone),
    pageBreaks: false,
  });
  // With the cover.
  expect(execFileSync('pdfinfo', [path], { encoding: 'utf8' })).toMatch(/^Pages: +2$/m);
});

test('texts between and after steps take no page of their own', async () => {
  const training = BUILT_IN_TEMPLATES.find(({ id }) => id === 'builtin-training')!;
  const titles = ['First', 'Done', 'Next', 'Second', 'Storage', 'Questions'];
  const path = await produce(training, titles, {
    headings: [1, 2, 4, 5],
    description: '<p>Read this.</p>',
    pageBreaks: false,
  });
  const pages = execFileSync('pdftotext', [path, '-'], { encoding: 'utf8' }).split('\f').slice(1, -1);
  expect(pages.map((page) => titles.filter((title) => page.includes(title)))).toEqual([
    ['First', 'Done'],
    ['Next', 'Second', 'Storage', 'Questions'],
  ]);
});

test.each([1, 2])('a step stays whole while its picture is readable (seed %i)', async (seed) => {
  const pick = picker(seed);
  const shapes = [
    [1600, 900],
    [800, 800],
    [750, 1600],
    [900, 1200],
  ] as const;
  const titles = Array.from({ length: 16 }, (_, at) => `Begin${at}.`);
  const pictures = await Promise.all(
    titles.map((_, at) => {
      const [width, height] = pick(shapes);
      // Of their own colours, or the file would hold them once.
      return sharp({ create: { width, height, channels: 3, background: { r: at * 9, g: 99, b: 200 } } })
        .png()
        .toBuffer();
    }),
  );
  const description = titles.map(
    (_, at) => `<p>${'Look at it closely. '.repeat(pick([0, 1, 9, 40]))}End${at}.</p>`,
  );
  const design = { ...modern, body: { ...modern.body, dividers: seed === 2 } };
  const path = await produce(design, titles, { pictures, description, pageBreaks: false });
  const pageOf = pageFinder(path);
  expect(picturePages(path)).toEqual(titles.map(pageOf));
  expect(titles.map((_, at) => pageOf(`End${at}.`))).toEqual(titles.map(pageOf));
});

test.each([
  [2, [2, 2, 2]],
  [16, [2, 3, 3]],
])('a text of %i lines leaves the step that it introduces whole', async (lines, expected) => {
  const picture = await sharp({ create: { width: 1600, height: 900, channels: 3, background: '#ccc' } })
    .png()
    .toBuffer();
  const training = BUILT_IN_TEMPLATES.find(({ id }) => id === 'builtin-training')!;
  const path = await produce(training, ['Check these', 'Sort them'], {
    headings: [0],
    pictures: [picture, picture],
    description: [
      `<ul>${'<li>Document</li>'.repeat(lines)}</ul>`,
      `<p>${'Look at it closely. '.repeat(20)}</p>`,
    ],
    pageBreaks: false,
  });
  const pageOf = pageFinder(path);
  expect([pageOf('Check these'), pageOf('Sort them'), ...picturePages(path)]).toEqual(expected);
});

test.each([
  ['Modern', 14, 0],
  ['Modern', 1, 21],
  ['Training handout', 1, 30],
])('a tall picture stays with the texts above it (%s, %i and %i lines)', async (name, above, own) => {
  const phone = await sharp({ create: { width: 1080, height: 2340, channels: 3, background: '#ccc' } })
    .png()
    .toBuffer();
  const design = BUILT_IN_TEMPLATES.find((template) => template.name === name)!;
  const path = await produce(design, ['Check these', 'Sort them'], {
    headings: [0],
    pictures: [phone, phone],
    description: [above, own].map(
      (lines) => `<ul>${'<li>A document of the whole office</li>'.repeat(lines)}</ul>`,
    ),
    pageBreaks: false,
  });
  const pageOf = pageFinder(path);
  expect(picturePages(path)).toEqual([pageOf('Check these')]);
  expect(pageOf('Sort them')).toBe(pageOf('Check these'));
});

test.each(['', 'Look at it closely.'])(
  'in a continuous flow a title stays with its picture (%j)',
  async (text) => {
    const phone = await sharp({ create: { width: 1080, height: 2340, channels: 3, background: '#ccc' } })
      .png()
      .toBuffer();
    const training = BUILT_IN_TEMPLATES.find(({ id }) => id === 'builtin-training')!;
    const titles = ['Read', 'First', 'Second'].map(
      (name) => `${name} ${'of all the northern regions '.repeat(5)}`,
    );
    const path = await produce({ ...training, body: { ...training.body, flow: 'flow' } }, titles, {
      headings: [0],
      pictures: [phone, phone, phone],
      description: [`<ul>${'<li>Document</li>'.repeat(12)}</ul>`, text, text],
      pageBreaks: false,
    });
    const pageOf = pageFinder(path);
    expect(picturePages(path)).toEqual([pageOf('First'), pageOf('Second')]);
  },
);

test('a checklist fills its pages, but no step ends one above its sub-steps', async () => {
  const titles = Array.from({ length: 90 }, (_, at) => `Check${at}.`);
  const subSteps = titles.map((_, at) => at).filter((at) => at > 10 && at % 3 === 0);
  const description = titles.map((_, at) => (at === 8 ? '<p>Write it down.</p>' : ''));
  const path = await produce(modern, titles, { subSteps, description, pageBreaks: false });
  const pageOf = pageFinder(path);
  expect(pageOf('Check10.')).toBe(pageOf('Check8.'));
  expect(subSteps.map((at) => pageOf(titles[at - 1]!))).toEqual(subSteps.map((at) => pageOf(titles[at]!)));
});

test('the last picture makes room for the sign-off below a long table', async () => {
  const picture = await sharp({ create: { width: 1600, height: 1000, channels: 3, background: '#ccc' } })
    .png()
    .toBuffer();
  const revisions = Array.from({ length: 5 }, (_, at) => ({
    revision: `${at}`,
    date: '',
    author: '',
    change: 'New',
  }));
  const path = await produce(
    {
      ...modern,
      cover: { ...modern.cover, enabled: false },
      sections: sections(['steps', 'revisions', 'signoff']),
    },
    ['One'],
    { pictures: [picture], sop: { revisions }, pageBreaks: false },
  );
  expect(textOf(path, 1)).toMatch(/One\n.*Revision history.*Approved by/s);
});

test('a paragraph fills the page, but leaves no line alone on one', async () => {
  // Of both kinds, so that pages end at every line of some.
  const lengths = Array.from({ length: 120 }, (_, at) => (at % 5 === 0 ? 2 : 3));
  // Each word takes more than half of a line.
  const paragraph = (lines: number, at: number) =>
    `<p>${Array(lines)
      .fill(`Paragraph${at}.${'x'.repeat(50)}`)
      .join(' ')}</p>`;
  const path = await produce(modern, ['One'], { description: [...lengths, 70].map(paragraph).join('') });
  const pages = execFileSync('pdftotext', ['-layout', path, '-'], { encoding: 'utf8' }).split('\f');
  const parts = pages.flatMap((text) =>
    [...new Set(text.match(/Paragraph\d+\./g))].map((name) => text.split(name).length - 1),
  );
  expect(parts.slice(0, lengths.length)).toEqual(lengths);
  expect(pages.find((text) => text.includes('Paragraph119.'))).toContain('Paragraph120.');
});

test('every bookmark has the text of its heading', async () => {
  const titles = ['Order the parts of the new machine '.repeat(6).trim(), 'انقر فوق حفظ & Word', 'Save'];
  const path = await produce(modern, titles);
  const outline = execFileSync('pdftohtml', ['-xml', '-i', '-stdout', path], { encoding: 'utf8' });
  const bookmarks = [...outline.matchAll(/<item page="\d+">(.*)<\/item>/g)].map(([, title]) => title);
  expect(bookmarks).toEqual(['Table of contents', titles[0], 'انقر فوق حفظ &amp; Word', 'Save']);
});

test('a long text in a band leaves the page number and a short text whole', async () => {
  const text = 'All that the office has to know about it. '.repeat(9);
  const { header, footer } = modern;
  const path = await produce(
    {
      ...modern,
      cover: { ...modern.cover, enabled: false },
      header: {
        ...header,
        left: { ...header.left, text: 'Quality Assurance' },
        right: { ...header.right, text: `${text}[[Page]] of [[Pages]]` },
      },
      footer: { ...footer, left: { ...footer.left, text } },
    },
    ['One'],
  );
  expect(textOf(path, 1)).toMatch(/^ *Quality Assurance .*1 of 2\n[\s\S]*1 ?\/ ?2\n/);
});

test('a wide logo in a band leaves the text beside it free, and is whole without one', async () => {
  const wide = { width: 1200, height: 100, channels: 3, background: '#ff0000' } as const;
  const logo = await sharp({ create: wide }).png().toBuffer();
  const none = { text: '', image: '', imageHeight: 10 };
  const strip = { ...none, image: `data:image/png;base64,${logo.toString('base64')}` };
  const title = { ...none, text: 'Title' };
  const colors = async (left: BandZone, center: BandZone, places: number[]) => {
    const header = { ...modern.header, left, center };
    const path = await produce({ ...modern, cover: { ...modern.cover, enabled: false }, header }, ['One']);
    return Promise.all(places.map((x) => colorAt(path, 1, x, 25)));
  };
  expect(await colors(strip, title, [60, 190, 230])).toEqual(['#ff0000', '#ff0000', '#ffffff']);
  expect(await colors(none, strip, [120, 135, 460, 475])).toEqual([
    '#ffffff',
    '#ff0000',
    '#ff0000',
    '#ffffff',
  ]);
});

test('a long change leaves its date and its author on one line', async () => {
  const change = 'The order of the steps is that of the new machine. '.repeat(5);
  const revisions = [{ revision: '1.0', date: '2026-01-01', author: 'Maria Schneider', change }];
  const design = { ...modern, cover: { ...modern.cover, enabled: false }, sections: sections(['revisions']) };
  const path = await produce(design, ['One'], { sop: { revisions } });
  expect(textOf(path, 1)).toMatch(/1\.0 +2026-01-01 +Maria Schneider +The/);
});

test('long roles and names leave room to sign', async () => {
  const signoff = [
    {
      role: 'Approved by (Head of Quality)',
      name: 'Prof. Dr. Annegret Müller-Lüdenscheidt',
      date: '2026-12-20',
    },
  ];
  const design = { ...modern, cover: { ...modern.cover, enabled: false }, sections: sections(['signoff']) };
  const path = await produce(design, ['One'], { sop: { signoff } });
  expect(textOf(path, 1)).toContain('2026-12-20');
  const words = execFileSync('pdftotext', ['-bbox', path, '-'], { encoding: 'utf8' });
  const left = (word: string) => Number(new RegExp(`xMin="([\\d.]+)".*>${word}<`).exec(words)![1]);
  // In points: 4 cm.
  expect(left('Date') - left('Signature')).toBeGreaterThan(113);
});

test('the file says that Dovra made it', async () => {
  const path = await produce({ ...modern, cover: { ...modern.cover, enabled: false } }, ['One']);
  expect(execFileSync('pdfinfo', [path], { encoding: 'utf8' })).toMatch(/^Creator: +Dovra$/m);
});

test('the contents finds its headings by their order when the file names no places', async () => {
  const titles = ['Save', 'Check  it', 'Save'];
  const path = await produce(modern, titles, { settings: { tocTargets: undefined } });
  expect(textOf(path, 2)).toMatch(/^1 +Save +2\n2 +Check it +3\n3 +Save +4$/m);
});

test('a long name in the contents leaves its page number free', async () => {
  const path = await produce(modern, [`Open ${'Quarterly_Reports_'.repeat(9)}`, 'Two']);
  const words = execFileSync('pdftotext', ['-bbox', '-f', '2', '-l', '2', path, '-'], { encoding: 'utf8' });
  const ends = [...words.matchAll(/xMax="([\d.]+)".*Quarterly/g)].map(([, end]) => Number(end));
  const [, number] = /xMin="([\d.]+)".*>3<\/word>/.exec(words)!;
  expect(Math.max(...ends)).toBeLessThan(Number(number));
});

test('a heading that is not found leaves its number empty', async () => {
  const path = await produce(modern, ['One', 'Two'], {
    settings: { tocTargets: ['x', 'step-s1'], tocTitles: ['x', 'Two'] },
  });
  expect(textOf(path, 2)).toMatch(/^1 +One\n2 +Two +3$/m);
});

/** Prints with an engine that changes the JPEG files it is given. */
async function printChanged(path: string, settings: PdfSettings): Promise<Uint8Array> {
  for (const name of readdirSync(join(folder, 'images')).filter((file) => file.endsWith('.jpg'))) {
    const file = join(folder, 'images', name);
    writeFileSync(file, await sharp(readFileSync(file)).jpeg().toBuffer());
  }
  return print(path, settings);
}

test.each([print, printChanged])('screenshots are in the file as they were: %o', async (printer) => {
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const;
  const size = { width: 200, height: 150 };
  // In black and white, which readers show alike whatever they know of colours.
  const opaque = await sharp({ create: { ...size, channels: 3, background: '#fff', noise } })
    .threshold()
    .png()
    .toBuffer();
  const clear = await sharp({ create: { ...size, channels: 4, background: '#ff000080' } })
    .png()
    .toBuffer();
  const path = await produce(modern, ['One', 'Two'], { pictures: [opaque, clear], printer });
  execFileSync('pdfimages', ['-png', path, join(folder, 'found')]);
  const found = readdirSync(folder).filter((name) => name.startsWith('found'));
  const pixels = (picture: string | Buffer) =>
    sharp(picture).toColourspace('srgb').removeAlpha().raw().toBuffer();
  expect(found).toHaveLength(3);
  expect((await pixels(join(folder, found[0]!))).equals(await pixels(opaque))).toBe(true);
  expect((await pixels(join(folder, found[1]!))).subarray(0, 3)).toEqual(Buffer.from([255, 0, 0]));
});
