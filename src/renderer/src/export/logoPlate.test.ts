import { defaultExportOptions, type ExportOptions } from '@shared/export/options';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type BrowserPage, openBrowserPage } from '../../../../test/support/browserPage';
import type { Drawing } from '../../../../test/support/pictures/page';

declare const drawing: Drawing;

let browserPage: BrowserPage;
beforeAll(async () => {
  browserPage = await openBrowserPage('test/support/pictures/page.tsx');
});
afterAll(() => browserPage.browser.close());

const cover = (layout: ExportOptions['cover']['layout']) => ({ ...defaultExportOptions.cover, layout });

const block = (x: number, width: number, fill: string) =>
  `<rect x="${x}" y="9" width="${width}" height="20" fill="${fill}"/>`;
const letters = (fill: string) => [40, 52, 64, 76, 88].map((x) => block(x, 4, fill)).join('');

const logos = {
  'black block': block(9, 90, '#101010'),
  'white block': block(9, 90, '#ffffff'),
  'orange block': block(9, 90, '#f97316'),
  'blue block': block(9, 90, '#1f66dd'),
  'blue sign with a white name': block(9, 25, '#0057b8') + letters('#ffffff'),
  'red sign with a black name': block(9, 25, '#c8102e') + letters('#101010'),
  'yellow sign with a grey name': block(9, 25, '#ffd100') + letters('#555555'),
  'white name in a black block': block(9, 95, '#101010') + letters('#ffffff'),
};

test.each([
  ['black block', { format: 'video' }, true],
  ['white block', { format: 'video' }, false],
  ['orange block', { format: 'video' }, false],
  ['black block', { format: 'html', theme: 'dark' }, true],
  ['black block', { format: 'html', cover: cover('banner') }, false],
  ['blue block', { format: 'pptx', cover: cover('banner') }, true],
  ['white block', { format: 'pptx', cover: cover('banner') }, false],
  ['blue block', { format: 'pptx' }, false],
  ['blue sign with a white name', { format: 'pptx', cover: cover('banner') }, false],
  ['red sign with a black name', { format: 'pptx', cover: cover('banner') }, false],
  ['red sign with a black name', { format: 'video' }, true],
  ['yellow sign with a grey name', { format: 'video' }, true],
  ['white name in a black block', { format: 'video' }, false],
] as [keyof typeof logos, Partial<ExportOptions>, boolean][])(
  'a %s for %o gets a plate: %s',
  async (name, options, plated) => {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="108" height="38">${logos[name]}</svg>`;
    const png = await sharp(Buffer.from(svg)).png().toBuffer();
    const corner = await browserPage.page.evaluate(
      async ([logo, all]) =>
        drawing.colors(await drawing.legibleLogo(logo, drawing.coverGround(all)), {
          x: 5,
          y: 5,
          width: 1,
          height: 1,
        }),
      [`data:image/png;base64,${png.toString('base64')}`, { ...defaultExportOptions, ...options }] as const,
    );
    expect(corner).toEqual([plated ? '255,255,255,255' : '0,0,0,0']);
  },
);
