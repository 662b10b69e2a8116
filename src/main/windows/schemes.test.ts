import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../db/testLibrary';
import { GuideFiles } from '../library/files';
import { answerImage, answerPreview, storePreview } from './schemes';

test('pictures are served from the folder of their guide, and from nowhere else', async () => {
  const root = testFolder();
  const files = new GuideFiles(join(root, 'guides'));
  writeFileSync(join(root, 'dovra.db'), 'secret');
  writeFileSync(join(files.ensureDir('g1'), 'a b%.png'), 'picture');
  const read = async (path: string) => new Response(readFileSync(path));
  const get = async (address: string) => {
    const answer = await answerImage(new Request(address), files, read);
    return [answer.status, answer.headers.get('access-control-allow-origin'), await answer.text()];
  };
  expect(await get('vl-img://g1/a%20b%25.png?v=2026')).toEqual([200, '*', 'picture']);
  const refused = ['..%2F..%2Fdovra.db', 'gone.png', '%zz', ''].map((path) => `vl-img://g1/${path}`);
  for (const address of [...refused, 'vl-img://../dovra.db'])
    expect(await get(address)).toEqual([404, '*', 'Not found']);
});

test('the last four previews are kept', async () => {
  const addresses = ['1', '2', '3', '4', '5'].map(storePreview);
  const answers = addresses.map((address) => answerPreview(new Request(address)));
  expect(await Promise.all(answers.map((answer) => answer.text()))).toEqual([
    'Not found',
    '2',
    '3',
    '4',
    '5',
  ]);
  expect(answers[0]!.status).toBe(404);
  expect(answers[4]!.headers.get('content-security-policy')).toMatch(
    /^default-src 'none'; img-src data: blob:/,
  );
});
