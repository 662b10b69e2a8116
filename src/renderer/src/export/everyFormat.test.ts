import { renderClipboardHtml } from '@shared/export/clipboard/clipboardHtml';
import { renderClipboardText } from '@shared/export/clipboard/clipboardText';
import type { ExportFile } from '@shared/export/job';
import { defaultExportOptions, type ExportFormat } from '@shared/export/options';
import { renderGuidePage } from '@shared/export/site/guidePage';
import { planSite } from '@shared/export/site/plan';
import { emptySop } from '@shared/export/sop';
import { modern } from '@shared/export/template/builtInTemplates';
import { SECTION_KINDS, sections } from '@shared/export/template/parts';
import { testDocument, testGuide } from '@shared/export/testGuide';
import { toConfluence } from '@shared/publish/confluence';
import { toNinjaOne } from '@shared/publish/ninjaArticle';
import { toNotion } from '@shared/publish/notion';
import { toWordpress } from '@shared/publish/wordpress';
import type { BlockPosition } from '@shared/records';
import { defaultSiteOptions } from '@shared/site/siteScope';
import { expect, test, vi } from 'vitest';
import { found, partsOf } from '../../../../test/support/office';
import { embedPictures } from './embedPictures';
import { render } from './renderers';

/** What is written on the canvases of videos and GIFs. */
const drawn = vi.hoisted((): string[] => []);

vi.mock('./pageGraphics', () => ({ paintCoverGraphics: async () => null, paintPageLayer: async () => null }));
vi.mock('./video/muxMp4', () => ({ muxMp4: async () => new Uint8Array() }));
vi.mock('./video/encodeFrames', () => ({
  FRAME_RATE: 1,
  async encodeFrames({ count, paint }: { count: number; paint(t: number): Promise<unknown> }) {
    for (let second = 0; second < count; second += 1) await paint(second);
  },
}));
vi.mock('./gif/gifWriter', () => ({
  GifWriter: class {
    async add() {}
    async finish() {}
    close() {}
  },
}));
vi.stubGlobal('createImageBitmap', async () => ({ width: 800, height: 600, close() {} }));
vi.stubGlobal(
  'OffscreenCanvas',
  class {
    constructor(
      readonly width: number,
      readonly height: number,
    ) {}
    getContext = () =>
      new Proxy<Record<string, unknown>>(
        { fillText: (text: string) => drawn.push(text), measureText: () => ({ width: 1 }) },
        { get: (context, name: string) => context[name] ?? (() => {}) },
      );
  },
);

/** From top to bottom. The callout at the first place is "W1" and says "W1a". */
const PLACES: BlockPosition[] = [
  'before-title',
  'after-title',
  'before-description',
  'after-description',
  'before-image',
  'after-image',
];

const doc = testDocument(
  [
    { id: 'section', title: 'Wsection', description: '<p>Wwhy</p>', settings: { contentBlock: true } },
    {
      id: 'step',
      title: 'Wstep',
      description:
        '<p>Wtext <b>Wbold</b> <a href="https://example.com">Wlink</a> <a href="step:sub">Wjump</a></p>' +
        '<ol><li>Witem<ul><li>Winner</li></ul></li></ol><blockquote>Wquote</blockquote><pre>Wcode</pre>',
      imagePath: 'a.png',
      settings: {
        altText: 'Walt',
        branches: [{ id: 'end', label: 'Wchoice', target: 'end' }],
        textBlocks: PLACES.map((position, at) => ({
          id: position,
          type: 'info' as const,
          position,
          title: `W${at + 1}`,
          description: `W${at + 1}a`,
        })).reverse(),
      },
    },
    { id: 'sub', parentId: 'step', title: 'Wsub', description: '<p>[[Name]]</p>' },
    { id: 'skipped', title: 'Wskipped', skipped: true },
    { id: 'under', parentId: 'skipped', title: 'Wunder' },
  ],
  {
    guide: testGuide({ title: 'Wguide', description: '<p>Wintro</p>' }),
    globalPlaceholders: [{ key: 'Name', value: 'Wname' }],
  },
);

const sop = {
  ...emptySop,
  docNumber: 'Wnumber',
  owner: 'Wowner',
  purpose: 'Wpurpose\n- Wpoint',
  scope: 'Wscope',
  responsibilities: 'Wduty',
  definitions: 'Wterm',
  prerequisites: 'Wneed',
  revisions: ['Wold', 'Wnew'].map((change) => ({ revision: '', date: '', author: '', change })),
  signoff: ['Wfirst', 'Wlast'].map((role) => ({ role, name: '', date: '' })),
};

const picture = { bytes: new Uint8Array(), mime: 'image/png', width: 800, height: 600 };
const image = () => picture;

async function exported(format: ExportFormat) {
  const cover = { ...defaultExportOptions.cover, subtitle: 'Wsubtitle', author: 'Wauthor' };
  return render({
    doc,
    options: { ...defaultExportOptions, cover, format },
    values: { Guide_Title: doc.title },
    sop,
    design: async () => ({ ...modern(), sections: sections(SECTION_KINDS) }),
    pictures: [],
    embedPictures: (write) => embedPictures(write, image),
    image,
    quick: false,
  });
}

async function file(format: ExportFormat): Promise<string> {
  const [{ data }] = (await exported(format)).files as [ExportFile];
  return typeof data === 'string' ? data : new TextDecoder().decode(data);
}

async function office(format: ExportFormat): Promise<Record<string, string>> {
  const [{ data }] = (await exported(format)).files as [ExportFile];
  return partsOf(data as Uint8Array);
}

async function film(format: ExportFormat): Promise<string> {
  drawn.length = 0;
  await exported(format);
  return drawn.join(' ');
}

/** What a page shows or reads out. */
const shown = (html: string) =>
  html.replace(/<head>.*?<\/head>/gs, '').replace(/<img[^>]* alt="(.*?)".*?>|<.*?>/gs, ' $1 ');

const site = planSite([
  { id: 'guide', title: 'Help', storedTitle: 'Help', folderPath: [], createdAt: '', updated: '' },
]);
const page = { plan: site, options: defaultSiteOptions, root: '' };
const alone = { prev: null, next: null, demo: null };
const all = { numbering: true, intro: true };
const clipboard = { ...defaultExportOptions, doc, imageSrc: () => '' };

const RICH = 'Wtext Wbold Wlink Wjump Witem Winner Wquote Wcode';
const CONTENTS = 'Wsection Wstep Wsub';
const STEPS = `Wsection Wwhy W1 W1a Wstep W2 W2a W3 W3a ${RICH} W4 W4a W5 W5a Walt W6 W6a Wchoice Wsub Wname`;
/** Neighbouring callouts in the order in which the person added them. */
const ARTICLE = `Wsection Wwhy W1 W1a Wstep W3 W3a W2 W2a ${RICH} W5 W5a W4 W4a Walt W6 W6a Wchoice Wsub Wname`;
const ADDED = 'W6 W6a W5 W5a W4 W4a W3 W3a W2 W2a W1 W1a';
const PRINTED =
  `Wguide Wnumber Wowner ${CONTENTS} Wintro Wpurpose Wpoint Wscope Wduty Wterm Wneed ${STEPS} ` +
  'Wold Wnew Wfirst Wlast';
const NOTES = `Wstep ${RICH} W6a W5a W4a W3a W2a W1a`;
/** As HTML, Markdown and plain text. */
const threefold = (text: string) => `${text} ${text} ${text}`;

test.each<[string, () => string | Promise<string>, string]>([
  [
    'PDF',
    async () => {
      const [body, cover] = (await exported('pdf')).files;
      return shown(`${cover!.data}${body!.data}`);
    },
    PRINTED,
  ],
  [
    'Word',
    async () =>
      found((await office('docx'))['word/document.xml']!, /(?:descr="|<w:t(?: [^>]*)?>)([^<"]*)/g).join(' '),
    PRINTED,
  ],
  [
    'slides, then their notes',
    async () => {
      const parts = await office('pptx');
      const slides = ['slides/slide', 'notesSlides/notesSlide'].flatMap((name) =>
        Array.from({ length: 6 }, (_, at) => parts[`ppt/${name}${at + 1}.xml`] ?? ''),
      );
      return found(slides.join(''), /(?:descr="|<a:t>)([^<"]*)/g).join(' ');
    },
    // The picture has the step's title, and so has the slide on which the callouts go on.
    `Wguide Wsubtitle Wauthor Wsection Wstep Wsection Wwhy Wstep Wstep ${RICH} ${ADDED.replace('W3', 'Wstep W3')} ` +
      `Wsub Wname Wintro Wsection Wwhy ${NOTES} ${NOTES} Wsub Wname`,
  ],
  ['web page', async () => shown(await file('html')), `Wguide Wsubtitle Wauthor Wintro ${CONTENTS} ${STEPS}`],
  [
    'demo',
    async () => found(await file('demo'), /id="data">(.*?)</g)[0]!,
    `Wguide Wintro Wsection Wwhy Wstep W4 W4a W3 W3a W2 W2a W1 W1a ${RICH} W6 W6a W5 W5a Walt Wchoice Wsub Wname`,
  ],
  ['Markdown', () => file('markdown'), `Wguide Wintro ${CONTENTS} ${STEPS}`],
  [
    'JSON',
    async () => (await file('json')).replaceAll('\\n', ' '),
    `Wguide ${threefold('Wintro')} Wsection ${threefold('Wwhy')} Wsection Wstep ${threefold(RICH)} ` +
      `${ADDED.replace(/W\da/g, '$& $&')} Walt Wchoice Wsub ${threefold('Wname')} Wsub`,
  ],
  ['video', () => film('video'), `Wguide Wsubtitle Wauthor Wsection Wwhy Wstep ${RICH} Wsub Wname Wguide`],
  ['GIF', () => film('gif'), 'Wguide Wstep'],
  [
    'help center',
    () => shown(renderGuidePage(page, site.guides[0]!, doc, () => '', alone)),
    `Wguide Wintro ${ARTICLE} ${CONTENTS}`,
  ],
  ['formatted copy', () => shown(renderClipboardHtml(clipboard)), `Wguide Wintro ${ARTICLE}`],
  [
    'plain copy',
    () => renderClipboardText(clipboard),
    `Wguide Wintro Wsection Wwhy Wstep ${RICH} ${ADDED} Wchoice Wsub Wname`,
  ],
  // What is published has no choices.
  [
    'Confluence',
    () => shown(toConfluence(doc, all)),
    `Wintro ${ARTICLE.replace('Walt ', '').replace('Wchoice ', '')}`,
  ],
  [
    'WordPress',
    () => shown(toWordpress(doc, () => '', all)),
    `Wintro ${ARTICLE.replace('Walt', 'Wstep').replace('Wchoice ', '')}`,
  ],
  ['NinjaOne', () => shown(toNinjaOne(doc, () => 'a', all)), `Wintro ${ARTICLE.replace('Wchoice ', '')}`],
  [
    'Notion',
    () => JSON.stringify(toNotion(doc, () => 'a', all)),
    `Wintro ${ARTICLE.replace('Walt ', '').replace('Wchoice ', '')}`,
  ],
])('%s: every word stands where it belongs', async (_, write, expected) => {
  expect((await write()).match(/\bW\w+/g)?.join(' ')).toBe(expected);
});
