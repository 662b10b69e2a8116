import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { largePrint } from './largePrint';
import { readablePicture } from './readablePicture';
import { Recognition } from './recognition';

const folder = mkdtempSync(join(tmpdir(), 'headline-'));
const recognition = new Recognition();
afterAll(async () => {
  await recognition.close();
  rmSync(folder, { recursive: true });
});

async function headline(text: string, size: number): Promise<string> {
  const file = join(folder, `${size}.png`);
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1900" height="300"><rect width="1900" height="300" fill="#1d4ed8"/>
    <text x="40" y="200" fill="#fff" font-family="sans-serif" font-weight="bold" font-size="${size}">${text}</text></svg>`;
  await sharp(Buffer.from(svg)).png().toFile(file);
  return file;
}

test('an address in a very large headline is read where it stands', async () => {
  const address = 'gregor@oakhill.org';
  const { extraLines } = await recognition.recognize(await headline(address, 150), true);
  const found = extraLines?.flatMap(({ words }) => words).find(({ text }) => text === address);
  expect(found?.x).toBeGreaterThan(35);
  expect(found?.x).toBeLessThan(65);
  expect(found?.y).toBeGreaterThan(70);
  expect(found?.width).toBeGreaterThan(1400);
});

test('an ordinary heading needs no further reading', async () => {
  expect(
    await largePrint(await readablePicture(await headline('Hillside Public Library', 32))),
  ).toBeUndefined();
});
