import { randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';

test('a damaged library is kept, whatever the person decides', async () => {
  const desktop = await Desktop.start();
  const userData = join(desktop.folder, 'damaged');
  const library = join(userData, 'data', 'dovra.db');
  const bytes = randomBytes(5000);
  mkdirSync(join(userData, 'data'), { recursive: true });
  writeFileSync(library, bytes);

  const refused = await App.start(desktop, { userData });
  await expect.poll(() => desktop.messageBoxes(), { timeout: 15_000 }).toHaveLength(1);
  expect(desktop.messageBoxes()).toMatchObject([
    {
      text: expect.stringMatching(/^Your library file is damaged .* No backup was found\.$/),
      buttons: ['Start a new library', 'Quit'],
    },
  ]);
  await expect.poll(() => desktop.windows()).toContain('Dovra');
  await desktop.screenshot('damaged-library');
  await desktop.answer('Your library file is damaged', 'Quit');
  expect(await refused.ended).toBe(0);
  expect(readFileSync(library)).toEqual(bytes);

  const fresh = await App.start(desktop, { userData, env: { VANTORELLE_RECOVERY: 'restore' } });
  const page = await fresh.page();
  expect(await page.evaluate(() => api.guides.list())).toEqual([]);
  expect(desktop.messageBoxes()).toEqual([]);
  const [kept] = readdirSync(join(userData, 'data')).filter((name) => name.startsWith('damaged-library-'));
  expect(readFileSync(join(userData, 'data', kept!, 'dovra.db'))).toEqual(bytes);
});
