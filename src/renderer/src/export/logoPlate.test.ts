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

test.each([
  ['#101010', { format: 'video' }, true],
  ['#ffffff', { format: 'video' }, false],
  ['#f97316', { format: 'video' }, false],
  ['#101010', { format: 'html', theme: 'dark' }, true],
  ['#101010', { format: 'html', cover: cover('banner') }, false],
  ['#1f66dd', { format: 'pptx', cover: cover('banner') }, true],
  ['#ffffff', { format: 'pptx', cover: cover('banner') }, false],
  ['#1f66dd', { format: 'pptx' }, false],
] as [string, Partial<ExportOptions>, boolean][])(
  'a logo in %s for %o gets a plate: %s',
  async (color, options, plated) => {
    const clear = { top: 9, bottom: 9, left: 9, right: 9, background: '#0000' };
    const png = await sharp({ create: { width: 90, height: 20, channels: 4, background: color } })
      .extend(clear)
      .png()
      .toBuffer();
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
