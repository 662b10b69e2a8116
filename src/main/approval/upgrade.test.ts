import { join } from 'node:path';
import { approvalState } from '@shared/approval/state';
import { expect, test } from 'vitest';
import { DB_FILE, openDatabase } from '../db/database';
import { insertRow } from '../db/insertRow';
import { testFolder, writeOldLibrary } from '../db/testLibrary';
import { testService } from '../service/testService';

const [guide, set] = ['966cf2ba-a5a3-4909-890a-0b9e7399672a', '4fa8e14d-3c6c-4613-a0dd-53652cbf5990'];
const times = { created_at: '2026-12-29T12:32:43.351Z', updated_at: '2026-12-29T12:32:43.355Z' };

/** As an earlier build approved the guide, which has steps of a reusable set. */
const approved = {
  sop: {
    revision: '1.0',
    effectiveDate: '2026-03-02',
    approver: 'Ann',
    revisions: [{ revision: '1.0', date: '2026-03-02', author: 'Ann', change: 'Initial release' }],
    signoff: ['Prepared by', 'Approved by'].map((role) => ({ role, name: 'Ann', date: '2026-03-02' })),
  },
  approval: {
    status: 'approved',
    revision: '1.0',
    fingerprint: 'fb417f7ad7cd1b0daca9555b3e883eb8935f63c4089e64d738a7974aaad1b862',
  },
};
const guides = [
  { id: guide, title: 'Printer', settings: approved },
  { id: set, title: 'Sign in', settings: { reusable: true } },
];

const blur = (id: string) => ({ kind: 'blur', id, x: 1, y: 2, width: 9, height: 9, reason: 'manual' });
const reusable = {
  title: 'Step 2',
  image_path: '13dbdbf1-aee0-47f7-ab02-97fa6b21adbe.png',
  annotations: [blur('b2')],
};
const sharedFrom = {
  guideId: set,
  insertId: '135eeba8-0a47-433f-b75d-bee120499682',
  stamp: `1|${times.created_at}|${times.updated_at}|Sign in`,
};
const steps = [
  {
    id: '08b24745-703f-4cc4-b1e0-b52d1e422cf4',
    guide_id: guide,
    order_index: 0,
    title: 'Step 0',
    image_path: '9c393274-b62d-448b-9187-337f754934be.png',
    annotations: [blur('b0')],
  },
  {
    id: '80593879-0146-48ba-bd13-5ddea7f0b1e9',
    guide_id: guide,
    order_index: 1,
    title: 'Step 1',
    original_image_path: '4490eb14-9b36-4437-83f7-f014eb42512e.png',
    annotations: [],
  },
  { ...reusable, id: 'fc828c2f-3e92-4cec-a32a-6eeaa30f1e92', guide_id: set, order_index: 0 },
  {
    ...reusable,
    id: 'a835b967-c293-c74b-8edf-f3023216f34d',
    guide_id: guide,
    order_index: 3,
    settings: { sharedFrom },
  },
];

test('a guide with blurs, a removed picture and reusable steps stays approved when its library is upgraded', async () => {
  const folder = testFolder();
  writeOldLibrary(join(folder, DB_FILE), 8);
  const earlier = openDatabase(join(folder, DB_FILE));
  const insert = (table: 'guides' | 'steps', row: object) => {
    const columns = Object.entries(row).map(([name, value]) => {
      return [name, typeof value === 'object' ? JSON.stringify(value) : value];
    });
    insertRow(earlier, table, { ...times, ...Object.fromEntries(columns) });
  };
  for (const row of guides) insert('guides', row);
  for (const row of steps) insert('steps', { description: '<p>Now</p>', ...row });
  earlier.close();

  const { api } = testService(undefined, folder);
  const state = async () => approvalState((await api.guides.get(guide))!);
  expect(await state()).toBe('approved');
  // With the first change of its set, a copy learns which steps of that it shows.
  await api.guides.update(set, { title: 'Renamed' });
  const isLinked = async () =>
    (await api.steps.list(guide)).some((step) => step.settings.sharedFrom?.original);
  await expect.poll(isLinked).toBe(true);
  expect(await state()).toBe('approved');

  const [first] = await api.steps.list(guide);
  await api.steps.clearBlurs([first!.id]);
  expect(await state()).toBe('changed');
});
