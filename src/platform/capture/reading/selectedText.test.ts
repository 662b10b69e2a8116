import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { readablePicture } from './readablePicture';
import { Recognition } from './recognition';
import { selectedText } from './selectedText';

const folder = mkdtempSync(join(tmpdir(), 'selected-'));
const recognition = new Recognition();
afterAll(async () => {
  await recognition.close();
  rmSync(folder, { recursive: true });
});

/** A field with a text on a ground that reaches so far above and below it. */
async function field(text: string, margin: number): Promise<string> {
  const file = join(folder, `${text}-${margin}.png`);
  const font = 'font-family="DejaVu Sans" font-size="14.67"';
  const { width } = await sharp({ text: { text, font: 'DejaVu Sans 11', dpi: 96 } }).metadata();
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="100"><rect width="600" height="100" fill="#fff"/>
    <rect x="130" y="${42 - margin}" width="${width + 1}" height="${13 + 2 * margin}" fill="#308cc6" shape-rendering="crispEdges"/>
    <text x="130" y="53" fill="#fff" ${font}>${text}</text></svg>`;
  await sharp(Buffer.from(svg)).png().toFile(file);
  return file;
}

test.each(['Philippa Keller', 'Oliver Fitzgerald', 'Anna Weber'])(
  'the selected name %s is read',
  async (name) => {
    const { extraLines } = await recognition.recognize(await field(name, 2), true);
    const line = extraLines?.find(({ text }) => text === name);
    expect(line?.words[0]?.x).toBeGreaterThan(126);
    expect(line?.words[0]?.x).toBeLessThan(136);
  },
);

test('the text of a button needs no further reading', async () => {
  expect(await selectedText(await readablePicture(await field('Save', 12)))).toBeUndefined();
});
