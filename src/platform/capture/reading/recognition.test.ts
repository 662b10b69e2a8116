import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ImageRect } from '@shared/geometry';
import { centerOf } from '@shared/rects';
import { SENSITIVE_KINDS } from '@shared/sensitive';
import { findSensitiveAreas, findTextAreas } from '@shared/sensitive/textAreas';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import type { OcrResult } from '../types';
import { Recognition } from './recognition';
import { eachPage, type ShownValue } from './testPages';

const folder = mkdtempSync(join(tmpdir(), 'recognition-'));
const recognition = new Recognition();
afterAll(async () => {
  await recognition.close();
  rmSync(folder, { recursive: true });
});

function areasFor({ kind, text }: ShownValue, { lines, extraLines = [] }: OcrResult): ImageRect[] {
  const all = [...lines, ...extraLines];
  if (kind === 'name') return findTextAreas(all, text);
  return findSensitiveAreas(
    all,
    SENSITIVE_KINDS.map((one) => one.kind),
  ).map(({ bounds }) => bounds);
}

/** Whether one of the areas hides the value but for the edge of a letter. */
const isHidden = (value: ShownValue, areas: readonly ImageRect[]) =>
  areas.some(({ x, y, width, height }) => {
    const middle = centerOf(value).y;
    const hidden = Math.min(x + width, value.x + value.width) - Math.max(x, value.x);
    return y < middle && y + height > middle && hidden > 0.97 * value.width;
  });

test('values are found on pages of every kind', async () => {
  const shown: string[] = [];
  const missed: string[] = [];
  await eachPage(async (page, picture, values) => {
    const file = join(folder, `${page}.png`);
    writeFileSync(file, picture);
    const read = await recognition.recognize(file, true);
    for (const value of values) {
      shown.push(value.kind);
      if (!isHidden(value, areasFor(value, read))) missed.push(`${value.kind} on ${page}: ${value.text}`);
    }
  });
  const missedOf = (kind: string) => missed.filter((one) => one.startsWith(kind));
  const foundOf = (kind: string) => 1 - missedOf(kind).length / shown.filter((one) => one === kind).length;
  for (const [kind, lowest] of Object.entries({ name: 0.8, email: 0.95, phone: 1, card: 1 }))
    expect(foundOf(kind), missedOf(kind).join('\n')).toBeGreaterThanOrEqual(lowest);
  // Nine pictures take minutes beside other tests.
}, 600_000);

/** White on blue. */
async function headline(text: string, size: number): Promise<string> {
  const file = join(folder, `${size}.png`);
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1900" height="300"><rect width="1900" height="300" fill="#1d4ed8"/>
    <text x="40" y="200" fill="#fff" font-family="sans-serif" font-weight="bold" font-size="${size}">${text}</text></svg>`;
  await sharp(Buffer.from(svg)).png().toFile(file);
  return file;
}

test('an address in a very large headline is read where it stands', async () => {
  const address = 'gregor@oakhill.org';
  const { lines } = await recognition.recognize(await headline(address, 150), true);
  const found = lines.flatMap(({ words }) => words).find(({ text }) => text === address);
  expect(found?.x).toBeGreaterThan(35);
  expect(found?.x).toBeLessThan(65);
  expect(found?.y).toBeGreaterThan(70);
  expect(found?.width).toBeGreaterThan(1400);
});
