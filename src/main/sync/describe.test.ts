import { expect, it } from 'vitest';
import type { SyncLink } from '../db/syncLinks';
import { describe } from './describe';

const link = (title: string, local: SyncLink['local']): SyncLink => ({
  ...{ guideId: title, cloudId: title, title, revision: 1, local },
  ...{ updatedAt: '', syncedAt: '', account: '' },
});
const edited = { is: 'edited' } as const;
const inStep = { is: 'inStep', time: '' } as const;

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
  const links = [
    link('Printer', edited),
    link('Zebra', edited),
    link('Accounts', inStep),
    link('Desk', edited),
  ];
  const { guides: listed } = describe({ ...list, usedBytes: 0, limitBytes: null }, links);
  expect(listed.map(({ title, state }) => `${title} ${state}`)).toEqual([
    'Desk conflict',
    'Zebra conflict',
    'Accounts cloud',
    'Printer local',
  ]);
});
