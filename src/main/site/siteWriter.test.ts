import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { renderHome } from '@shared/export/site/overviewPages';
import { planSite } from '@shared/export/site/plan';
import { GENERATOR_TAG } from '@shared/site/manifest';
import { defaultSiteOptions } from '@shared/site/siteScope';
import { beforeEach, expect, test } from 'vitest';
import { SiteWriter } from '.';

const writer = new SiteWriter();
const info = { name: 'Help', guides: 1 };
let dir: string;
const at = (path: string) => join(dir, 'Help', path);

beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'dovra-site-'));
  mkdirSync(at(''));
  return () => rmSync(dir, { recursive: true });
});

function written(...paths: string[]): string {
  const { token } = writer.begin(dir, 'Help');
  writer.write(
    token,
    paths.map((path) => ({ path, data: `é ${path}` })),
  );
  return token;
}

test('an export removes what earlier ones wrote and it did not, finished or not, and nothing else', () => {
  writeFileSync(at('notes.txt'), 'mine');
  writer.finish(written('index.html', 'guides/old.html'), info);
  const before = readFileSync(at('dovra-site.json'));
  writer.cancel(written('guides/cancelled.html'));
  expect(readFileSync(at('dovra-site.json'))).toEqual(before);
  // A crash ends an export without a word.
  written('guides/killed.html');

  const { earlier } = writer.begin(dir, 'Help');
  expect(earlier).toEqual(['guides/old.html', 'index.html', 'guides/cancelled.html', 'guides/killed.html']);
  const token = written('index.html', 'guides/new.html');
  expect(writer.finish(token, info).index).toBe(at('index.html'));
  expect(readdirSync(at('')).sort()).toEqual(['dovra-site.json', 'guides', 'index.html', 'notes.txt']);
  expect(readdirSync(at('guides'))).toEqual(['new.html']);
  expect(JSON.parse(readFileSync(at('dovra-site.json'), 'utf8')).files).toEqual(
    ['guides/new.html', 'index.html'].map((path) => {
      const bytes = readFileSync(at(path));
      return { path, size: bytes.length, sha256: createHash('sha256').update(bytes).digest('hex') };
    }),
  );
  expect(() => writer.finish(token, info)).toThrow('already finished or cancelled');
});

test('neither a batch nor an edited manifest reaches outside the site or harms its new files', () => {
  const outside = join(dir, 'outside.txt');
  writeFileSync(outside, 'mine');
  const files = ['../outside.txt', outside, './index.html', '.', 7].map((path) => ({ path }));
  writeFileSync(at('dovra-site.json'), JSON.stringify({ files }));
  expect(() => written('../outside.txt')).toThrow('Invalid file name in export: ../outside.txt');
  writer.finish(written('index.html'), info);
  expect(readFileSync(outside, 'utf8')).toBe('mine');
  expect(existsSync(at('index.html'))).toBe(true);
});

test.each([
  ['another tool', '<h1>Shop</h1>'],
  ['a single guide of ours', `<head>${GENERATOR_TAG}</head>`],
])('a home page of %s is refused, except in the work folder', (_, page) => {
  writeFileSync(at('index.html'), page);
  expect(() => writer.begin(dir, 'Help')).toThrow('already has a website that Dovra didn’t make');
  expect(readFileSync(at('index.html'), 'utf8')).toBe(page);
  writer.beginEmpty(dir, 'Help');
  expect(existsSync(at('index.html'))).toBe(false);
});

test('a first export that died before its manifest can be repeated', () => {
  const data = renderHome({ plan: planSite([]), options: defaultSiteOptions, root: '' }, new Map());
  writer.write(writer.begin(dir, 'Help').token, [{ path: 'index.html', data }]);
  expect(() => new SiteWriter().begin(dir, 'Help')).not.toThrow();
});
