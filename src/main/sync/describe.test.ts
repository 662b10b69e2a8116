import { expect, it } from 'vitest';
import { describe } from './describe';
import type { SyncLink } from './links';

const link = (title: string, updatedAt: string): SyncLink => ({
  ...{ guideId: title, cloudId: title, title, revision: 1, updatedAt, localUpdatedAt: 'then' },
  ...{ syncedAt: '', account: '', isReusable: 0 },
});

it('lists the guides that need a decision first, and the others by their titles', () => {
  const revisions = { Printer: 1, Desk: 2, Accounts: 2, Zebra: 2 };
  const guides = Object.entries(revisions).map(([id, revision]) => ({
    id,
    title: id,
    revision,
    steps: 0,
    updatedAt: '',
  }));
  const list = { guides: new Map(guides.map((guide) => [guide.id, guide])), deleted: new Set<string>() };
  const links = [link('Printer', 'now'), link('Zebra', 'now'), link('Accounts', 'then'), link('Desk', 'now')];
  const { guides: listed } = describe({ ...list, usedBytes: 0, limitBytes: null }, links);
  expect(listed.map(({ title, state }) => `${title} ${state}`)).toEqual([
    'Desk conflict',
    'Zebra conflict',
    'Accounts cloud',
    'Printer local',
  ]);
});
