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

try {
  for (const [index, screen] of (await sampleScreens(browser, STEPS)).entries())
    pictures.set(`files/${index}.png`, screen);
  await page.evaluate((steps) => animating.video(steps), FEW_STEPS);
  const fewMemory = await peakMemory(browser);
  const video = await page.evaluate((steps) => animating.video(steps), STEPS);
  const memory = await peakMemory(browser);
  const bare = await page.evaluate((args) => animating.bareVideo(...args), [STEPS, video.seconds] as const);
  const gif = await page.evaluate((steps) => animating.gif(steps), STEPS);
  printTable([
    row(`1080p video of ${STEPS} steps, against the encoder on stills`, video.ms, bare),
    row('against its length', video.ms, video.seconds * 1000),
    row(`GIF of ${STEPS} steps, against quantising`, gif.ms, gif.bare),
    row('against its length', gif.ms, gif.seconds * 1000),
  ]);
  console.log(
    `The page’s memory peaked at ${fewMemory} MB for ${FEW_STEPS} steps, ${memory} MB for ${STEPS}`,
  );
} finally {
  await browser.close();
}
