import { ANNOTATION_KINDS, type Annotation } from '@shared/annotations';
import type { ImageFrame } from '@shared/annotations/imageLook';
import type { Step } from '@shared/records';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type BrowserPage, openBrowserPage } from '../../../../test/support/browserPage';
import type { Drawing } from '../../../../test/support/pictures/page';
import { sampleMarks, sampleStep, takeSampleScreen } from '../../../../test/support/pictures/samples';
import type { RasterOptions } from './rasterizeStep';

declare const drawing: Drawing;

const { settings } = sampleStep();

let browserPage: BrowserPage;

beforeAll(async () => {
  browserPage = await openBrowserPage('test/support/pictures/page.tsx');
  const screen = await takeSampleScreen(browserPage.browser);
  browserPage.pictures.set('guide/screen.png', screen);
  browserPage.pictures.set('guide/logo #1.png', screen);
  const page = await browserPage.browser.newPage({ viewport: { width: 400, height: 200 } });
  await page.setContent('<h1 style="opacity: 0.5">4111 1111 1111 1111</h1>');
  browserPage.pictures.set('guide/clear.png', await page.screenshot({ omitBackground: true }));
  await page.close();
});

afterAll(() => browserPage.browser.close());

async function exported(fields: Partial<Step>, options: Partial<RasterOptions> = {}) {
  const image = await browserPage.page.evaluate(([step, chosen]) => drawing.export(step, chosen), [
    sampleStep(fields),
    options,
  ] as const);
  if (!image) throw new Error('Nothing was drawn');
  return image;
}

const colors = (picture: string, x: number, y: number, width = 1, height = 1) =>
  browserPage.page.evaluate(([of, area]) => drawing.colors(of, area), [
    picture,
    { x, y, width, height },
  ] as const);

const difference = (one: string, other: string, scale = 1) =>
  browserPage.page.evaluate(([a, b, at]) => drawing.difference(a, b, at), [one, other, scale] as const);

const framed = (style: ImageFrame['style']) => ({
  settings: { ...settings, frame: { ...settings.frame, style } },
});

/** Halves of the dark header. */
const meetingBlurs = [0, 32].map((y): Annotation => {
  return { kind: 'blur', id: `${y}`, x: 100, y, width: 300, height: 32, reason: 'manual' };
});

test.each([
  ['every kind of mark', sampleMarks],
  ['blurs that hide together', meetingBlurs],
])('the exported picture is the one on screen, with %s', async (_, annotations) => {
  const step = sampleStep({ annotations });
  expect(new Set(sampleMarks.map(({ kind }) => kind)).size).toBe(ANNOTATION_KINDS.length);
  const { picture } = await exported(step);
  await browserPage.page.evaluate((shown) => drawing.show(shown), step);
  const onScreen = async () => {
    const screenshot = await browserPage.page.screenshot();
    // Seen from further away, as the engine smooths edges on screen in its own way.
    return difference(`data:image/png;base64,${screenshot.toString('base64')}`, picture, 1 / 8);
  };
  await expect.poll(onScreen).toBeLessThan(12);
  expect(browserPage.errors).toEqual([]);
});

test.each<[string, Partial<Step>, Partial<RasterOptions>]>([
  [
    'a smaller, cropped and framed screenshot',
    { ...framed('window'), annotations: sampleMarks, crop: { x: 245, y: 60, width: 1001, height: 647 } },
    { maxSide: 800 },
  ],
  [
    'a see-through screenshot',
    {
      imagePath: 'clear.png',
      annotations: [{ kind: 'highlight', id: 'a', x: 0, y: 0, width: 90, height: 90, color: '#fde047' }],
    },
    {},
  ],
])('%s looks the same where its colours are adjusted', async (_, fields, options) => {
  const { settings: own = settings } = fields;
  const hardly = { ...own, imageLook: { ...own.imageLook, saturation: 1.0001 } };
  const [plain, adjusted] = [
    await exported(fields, options),
    await exported({ ...fields, settings: hardly }, options),
  ];
  expect(await difference(plain.picture, adjusted.picture, 1 / 2)).toBeLessThan(24);
});

test('what is covered is not in the picture, under a magnifier neither', async () => {
  const covered = { x: 620, y: 308, width: 218, height: 32 };
  const annotations: Annotation[] = [
    {
      kind: 'magnify',
      id: 'lens',
      x: 900,
      y: 400,
      width: 200,
      height: 200,
      source: { x: 640, y: 314, width: 20, height: 20 },
      border: '#2563eb',
    },
    { kind: 'blur', id: 'solid', ...covered, mode: 'solid', reason: 'manual' },
    { kind: 'blur', id: 'later', ...covered, width: 90, mode: 'pixelate', reason: 'manual' },
  ];
  const { picture } = await exported({ annotations });
  const black = ['17,24,39,255'];
  expect(await colors(picture, 670, covered.y, 168, covered.height)).toEqual(black);
  expect(await colors(picture, 940, 440, 120, 120)).toEqual(black);
});

test.each<[size: number, count: number, first?: 'solid']>([
  [12, 1],
  [30, 1],
  [60, 1],
  [120, 1],
  [60, 2],
  [120, 3],
  [90, 2, 'solid'],
])('letters %i pixels large leave no strokes under %i blurs', async (size, count, first) => {
  const page = await browserPage.browser.newPage({ viewport: { width: 1280, height: 200 } });
  await page.setContent(`<body style="margin: 0; font: bold ${size}px/1 sans-serif">${'H'.repeat(100)}`);
  browserPage.pictures.set('guide/letters.png', await page.screenshot());
  await page.close();
  const height = size / count;
  const annotations = Array.from({ length: count }, (_, place): Annotation => {
    const area = { x: 0, y: place * height, width: 1280, height };
    return { kind: 'blur', id: `${place}`, ...area, reason: 'manual', ...(place === 0 && { mode: first }) };
  });
  const { picture } = await exported({ imagePath: 'letters.png', annotations });
  const reds = (await colors(picture, 500, Math.round(size / 2), 280)).map((color) => parseInt(color, 10));
  expect(Math.max(...reds) - Math.min(...reds)).toBeLessThan(10);
});

test('a pixelated area is made of few flat squares, on a see-through screenshot too', async () => {
  const area = { x: 0, y: 16, width: 320, height: 48 };
  const hidden: Annotation = { kind: 'blur', id: 'card', ...area, mode: 'pixelate', reason: 'card' };
  const { picture } = await exported({ imagePath: 'clear.png', annotations: [hidden] });
  const found = await colors(picture, area.x, area.y, area.width, area.height);
  expect(found.length).toBeGreaterThan(4);
  expect(found.length).toBeLessThanOrEqual((320 / 12) * 4);
  expect(found.every((color) => color.endsWith(',255'))).toBe(true);
});

const gray = { brightness: 2, contrast: 1, saturation: 2, grayscale: true };

test.each<[string, Partial<Step>, Partial<RasterOptions>, number, number, string]>([
  ['nothing around it', {}, {}, 1280, 720, '30,58,95,255'],
  ['a border, see-through outside its corners', framed('border'), {}, 1290, 730, '0,0,0,0'],
  ['a border in JPEG', framed('border'), { format: 'jpeg' }, 1290, 730, '255,255,255,255'],
  ['a background', framed('background'), {}, 1408, 848, '219,234,254,255'],
  ['a window', framed('window'), {}, 1408, 886, '219,234,254,255'],
  ['its frame left out', framed('window'), { frame: false }, 1280, 720, '30,58,95,255'],
  ['a size limit', {}, { maxSide: 1000 }, 1000, 563, '30,58,95,255'],
  ['a size limit beyond its size', {}, { maxSide: 4000 }, 1280, 720, '30,58,95,255'],
  ['other colours', { settings: { ...settings, imageLook: gray } }, {}, 1280, 720, '110,110,110,255'],
  ['a crop', { crop: { x: 0, y: 100, width: 200, height: 90 } }, {}, 200, 90, '255,255,255,255'],
  ['a view around the click', { click: { x: 640, y: 360 } }, { zoom: true }, 640, 360, '248,250,252,255'],
])('a picture with %s', async (_, fields, options, width, height, corner) => {
  const image = await exported(fields, options);
  expect(image).toMatchObject({ width, height, source: { width: 1280, height: 720 } });
  expect(await colors(image.picture, 0, 0)).toEqual([corner]);
});

test('marks that lack their parts or name unknown things leave the picture as it is', async () => {
  const bare = ANNOTATION_KINDS.map((kind) => ({ kind, id: kind }) as Annotation);
  const at = { x: 300, y: 300, size: 60, color: '#ff0000' };
  const annotations = [
    ...bare,
    { kind: 'stamp', id: 'own-key', ...at, glyph: 'constructor' },
    { kind: 'stamp', id: 'no-icon', ...at, icon: 'toString' },
    { kind: 'image', id: 'lost', x: 0, y: 0, width: 90, height: 90, file: 'lost.png' },
    { kind: 'sticker', id: 'unknown' },
  ] as Annotation[];
  const [plain, odd] = [await exported({}), await exported({ annotations })];
  expect(await difference(plain.picture, odd.picture)).toBe(0);
});

test('control characters in a text do not cost the picture', async () => {
  const text = sampleMarks.find(({ kind }) => kind === 'text') as Annotation;
  const spoiled = { ...text, id: 'a\x01b', text: 'First\vSecond\x00\x1F\uFFFF\uD83D' } as Annotation;
  const clean = { ...text, text: 'First\nSecond' } as Annotation;
  const pictures = [await exported({ annotations: [spoiled] }), await exported({ annotations: [clean] })];
  expect(await difference(pictures[0]!.picture, pictures[1]!.picture)).toBe(0);
});

test('click markers can be left out, and nothing else', async () => {
  const marks = sampleMarks.filter(({ kind }) => kind !== 'click-marker' && kind !== 'cursor');
  const [without, left] = [
    await exported({ annotations: sampleMarks }, { clickMarkers: false }),
    await exported({ annotations: marks }),
  ];
  expect(await difference(without.picture, left.picture)).toBe(0);
});

test('a screenshot that is gone or damaged is told from other failures', async () => {
  browserPage.pictures.set('guide/damaged.png', new Uint8Array([1, 2, 3]));
  await expect(exported({ imagePath: 'gone.png' })).rejects.toThrow(
    'MissingImageError: Could not read image (404)',
  );
  await expect(exported({ imagePath: 'damaged.png' })).rejects.toThrow(
    'MissingImageError: Could not load image',
  );
  await expect(exported({ imagePath: null })).rejects.toThrow('Nothing was drawn');
});
