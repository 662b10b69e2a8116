import { join } from 'node:path';
import { approvalState } from '@shared/approval/state';
import { expect, test } from 'vitest';
import { DB_FILE, openDatabase } from '../db/database';
import { insertRow } from '../db/insertRow';
import { testFolder, writeOldLibrary } from '../db/testLibrary';
import { testService } from '../service/testService';
import old from './approvedEarlier.json';

test('a guide with blurs, a removed picture and reusable steps stays approved when its library is upgraded', async () => {
  const folder = testFolder();
  writeOldLibrary(join(folder, DB_FILE), 8);
  const earlier = openDatabase(join(folder, DB_FILE));
  for (const table of ['guides', 'steps'] as const)
    for (const row of old[table]) {
      const columns = Object.entries(row).map(([name, value]) => {
        return [name, typeof value === 'object' ? JSON.stringify(value) : value];
      });
      insertRow(earlier, table, Object.fromEntries(columns));
    }
  earlier.close();

  const { api } = testService(undefined, folder);
  const { id } = old.guides[0]!;
  const state = async () => approvalState((await api.guides.get(id))!);
  expect(await state()).toBe('approved');
  // With the first change of its set, a copy learns which steps of that it shows.
  await api.guides.update(old.guides[1]!.id, { title: 'Renamed' });
  const isLinked = async () => (await api.steps.list(id)).some((step) => step.settings.sharedFrom?.original);
  await expect.poll(isLinked).toBe(true);
  expect(await state()).toBe('approved');

  const [first] = await api.steps.list(id);
  await api.steps.clearBlurs([first!.id]);
  expect(await state()).toBe('changed');
});
