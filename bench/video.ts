import { openBrowserPage } from '../test/support/browserPage';
import { printTable } from './lib/compare';
import { peakMemory } from './lib/peakMemory';
import { sampleScreens } from './lib/sampleScreens';
import type { Animating } from './lib/videoPage';

declare const animating: Animating;

const STEPS = 20;
const FEW_STEPS = 4;

const { browser, page, pictures } = await openBrowserPage('bench/lib/videoPage.ts', 'production');
const row = (name: string, app: number, bare: number) => ({
  '': name,
  'app (ms)': app.toFixed(0),
  'bare (ms)': bare.toFixed(0),
  ratio: (app / bare).toFixed(2),
});
const peak = (steps: number, memory: number, bytes: number) =>
  `${memory} MB for ${steps} steps (a video of ${Math.round(bytes / 2 ** 20)} MB)`;

try {
  for (const [index, screen] of (await sampleScreens(browser, STEPS)).entries())
    pictures.set(`files/${index}.png`, screen);
  const few = await page.evaluate((steps) => animating.video(steps), FEW_STEPS);
  const fewMemory = await peakMemory(browser);
  const video = await page.evaluate((steps) => animating.video(steps), STEPS);
  const memory = await peakMemory(browser);
  const gif = await page.evaluate((steps) => animating.gif(steps), STEPS);
  const { quantising, decoding } = await page.evaluate((steps) => animating.bareGif(steps), STEPS);
  const bare = await page.evaluate((steps) => animating.bareVideo(steps), STEPS);
  printTable([
    row(`1080p video of ${STEPS} steps, against the encoder`, video.ms, bare),
    row('against its length', video.ms, video.seconds * 1000),
    row(`GIF of ${STEPS} steps, against quantising`, gif.ms, quantising),
    row('against quantising and decoding the pictures', gif.ms, quantising + decoding),
    row('against its length', gif.ms, gif.seconds * 1000),
  ]);
  console.log(`The page’s memory peaked at ${peak(FEW_STEPS, fewMemory, few.bytes)}`);
  console.log(`and at ${peak(STEPS, memory, video.bytes)}`);
} finally {
  await browser.close();
}
