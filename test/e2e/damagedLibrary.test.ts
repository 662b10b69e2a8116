import { randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';

test('a damaged library is kept, whatever the person decides', async () => {
  const desktop = await Desktop.start();
  const userData = join(desktop.folder, 'user-data');
  const dataDir = join(userData, 'data');
  const library = join(dataDir, 'dovra.db');
  mkdirSync(dataDir, { recursive: true });
  const damage = () => {
    const bytes = randomBytes(5000);
    writeFileSync(library, bytes);
    return bytes;
  };
  const keptLibraries = () =>
    readdirSync(dataDir)
      .filter((name) => name.startsWith('damaged-library-'))
      .sort()
      .map((name) => readFileSync(join(dataDir, name, 'dovra.db')));
  const first = damage();

  const left = App.start(desktop);
  await expect
    .poll(() => desktop.messageBoxes())
    .toMatchObject([
      {
        text: expect.stringMatching(/^Your library file is damaged .* No backup was found\.$/),
        buttons: ['Start a new library', 'Quit'],
      },
    ]);
  await desktop.answer('Your library file is damaged', 'Quit');
  expect(await left.ended).toBe(0);
  expect(readFileSync(library)).toEqual(first);

  const renewed = App.start(desktop);
  await desktop.answer('Your library file is damaged', 'Start a new library');
  const page = await renewed.page();
  await desktop.answer('so Dovra started with an empty one', 'OK');
  expect(await page.evaluate(() => api.guides.list())).toEqual([]);
  expect(keptLibraries()).toEqual([first]);
  await page.close();
  expect(await renewed.ended).toBe(0);

  const second = damage();
  const hidden = App.start(desktop, { args: ['--hidden'], env: { VANTORELLE_RECOVERY: 'restore' } });
  expect(await (await hidden.page()).evaluate(() => api.guides.list())).toEqual([]);
  expect([...desktop.messageBoxes(), ...(await desktop.windows())]).toEqual([]);
  expect(keptLibraries()).toEqual([first, second]);
});
