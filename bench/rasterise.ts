import { type BrowserPage, openBrowserPage } from '../test/support/browserPage';
import type { Drawing } from '../test/support/pictures/page';
import { sampleMarks, sampleStep } from '../test/support/pictures/samples';
import { median, printTable } from './lib/compare';
import { peakMemory } from './lib/peakMemory';
import { sampleScreens } from './lib/sampleScreens';

declare const drawing: Drawing;

const PICTURES = 50;
const MARKS = ['blur', 'outline', 'hand', 'rect', 'arrow', 'callout', 'one', 'highlight', 'text', 'check'];

const opened = await openBrowserPage('test/support/pictures/page.tsx', 'production');
try {
  const files = await takeScreenshots(opened);
  const annotations = sampleMarks.filter(({ id }) => MARKS.includes(id));
  const steps = files.map((imagePath) => sampleStep({ imagePath, annotations }));
  const times = await opened.page.evaluate(drawAll, steps);
  const memory = await peakMemory(opened.browser);

  const [app, bare] = [median(times.app), median(times.bare)];
  printTable([
    {
      '': `Full-HD screenshot with ${annotations.length} marks, one of ${PICTURES}`,
      'app (ms)': app.toFixed(1),
      'bare (ms)': bare.toFixed(1),
      ratio: (app / bare).toFixed(2),
    },
  ]);
  console.log(`The page’s memory peaked at ${memory} MB`);
} finally {
  await opened.browser.close();
}

async function takeScreenshots({ browser, pictures }: BrowserPage): Promise<string[]> {
  const screens = await sampleScreens(browser, PICTURES);
  for (const [index, screen] of screens.entries()) pictures.set(`guide/${index}.png`, screen);
  return screens.map((_, index) => `${index}.png`);
}

/** Runs in the page: each picture as the app exports it, then merely decoded and encoded again. */
async function drawAll(steps: Parameters<Drawing['rasterizeStep']>[0][]) {
  const times = { app: [] as number[], bare: [] as number[] };
  const timed = async (list: number[], work: () => Promise<unknown>) => {
    const start = performance.now();
    await work();
    list.push(performance.now() - start);
  };
  for (const step of steps) {
    await timed(times.app, () =>
      drawing.rasterizeStep(step, { format: 'png', quality: 1, maxSide: 0, clickMarkers: true }),
    );
    await timed(times.bare, async () => {
      const response = await fetch(`vl-img://${step.guideId}/${step.imagePath}`);
      const picture = await createImageBitmap(await response.blob());
      const canvas = document.createElement('canvas');
      canvas.width = picture.width;
      canvas.height = picture.height;
      canvas.getContext('2d', { willReadFrequently: true })?.drawImage(picture, 0, 0);
      picture.close();
      const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
      canvas.width = 0;
      return blob?.arrayBuffer();
    });
  }
  return times;
}
