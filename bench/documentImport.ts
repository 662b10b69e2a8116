import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Paragraph } from 'docx';
import { openBrowserPage } from '../test/support/browserPage';
import { howToDocument, listItem, picture, savedByOffice } from '../test/support/howToDocument';
import { median, printTable } from './lib/compare';
import type { Importing } from './lib/importPage';
import { peakMemory } from './lib/peakMemory';
import { sampleScreens } from './lib/sampleScreens';

declare const importing: Importing;
type Job = Parameters<Importing['time']>;

const SCREENSHOTS = 50;
const PAGES = 200;
const VIDEO_SECONDS = 30;

const folder = mkdtempSync(join(tmpdir(), 'dovra-bench-'));
const { browser, page, pictures } = await openBrowserPage('bench/lib/importPage.ts', 'production');
const time = (...job: Job) => page.evaluate((args) => importing.time(...args), job);
const row = (name: string, app: number, bare: number) => ({
  '': name,
  'app (ms)': app.toFixed(0),
  'bare (ms)': bare.toFixed(0),
  ratio: (app / bare).toFixed(2),
});

try {
  await makeFiles(await sampleScreens(browser, SCREENSHOTS));
  const word = { app: [] as number[], bare: [] as number[] };
  for (let run = 0; run < 9; run += 1) {
    word.app.push((await time('word', 'steps.docx')).ms);
    word.bare.push((await time('bareWord', 'steps.docx')).ms);
  }
  await time('pdf', 'short.pdf');
  const shortMemory = await peakMemory(browser);
  const pdf = await time('pdf', 'long.pdf');
  const longMemory = await peakMemory(browser);
  const barePdf = await time('barePdf', 'long.pdf');
  const video = await time('video', 'screens.mp4');
  printTable([
    row(`Word, ${SCREENSHOTS} screenshots, against unpacking`, median(word.app), median(word.bare)),
    row(`PDF, ${PAGES} pages, ${pdf.pictures} screenshots, against text and drawing`, pdf.ms, barePdf.ms),
    row(`Full-HD video, ${video.pictures} scenes, against its length`, video.ms, VIDEO_SECONDS * 1000),
  ]);
  console.log(
    `The page’s memory peaked at ${shortMemory} MB for ${PAGES / 5} pages, ${longMemory} MB for ${PAGES}`,
  );
} finally {
  await browser.close();
  rmSync(folder, { recursive: true });
}

async function makeFiles(screens: Buffer[]): Promise<void> {
  const offer = (name: string) => pictures.set(`files/${name}`, readFileSync(join(folder, name)));
  const save = async (name: string, content: Paragraph[]) => {
    savedByOffice(await howToDocument(content), folder, name);
    offer(name);
  };
  const words = 'Check the entries in the list before you go on. '.repeat(12);
  // Each screenshot has a size of its own: pictures that recur in one place count as logos.
  const screenshot = (n: number) => picture(screens[n]!, 300 + 6 * n, (300 + 6 * n) / (16 / 9));
  const pages = (count: number) =>
    Array.from({ length: count }, (_, n) => [
      new Paragraph({ text: `Step ${n + 1}: Open list ${n}`, pageBreakBefore: n > 0 }),
      new Paragraph(words),
      ...(n % (PAGES / SCREENSHOTS) ? [] : [screenshot(n / (PAGES / SCREENSHOTS))]),
    ]).flat();
  await save(
    'steps.docx',
    screens.flatMap((_, n) => [listItem('Open the list'), new Paragraph(words), screenshot(n)]),
  );
  await save('short.pdf', pages(PAGES / 5));
  await save('long.pdf', pages(PAGES));

  for (const [n, screen] of screens.entries()) writeFileSync(join(folder, `${n}.png`), screen);
  const encode = `-v error -framerate 1/3 -i %d.png -t ${VIDEO_SECONDS} -vf negate=enable=mod(n\\,2),format=yuv420p`;
  execFileSync('ffmpeg', `${encode} -r 30 -g 30 -preset ultrafast screens.mp4`.split(' '), { cwd: folder });
  offer('screens.mp4');
}
