import { beforeEach, expect, it } from 'vitest';
import type { CloudStandIn } from '../../../test/support/cloudService';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { comeToRest, TestComputer } from '../../../test/support/cloudService/testComputer';

let service: CloudStandIn;
/** The third has the guide without the reusable set that it uses. */
let computers: [TestComputer, TestComputer, TestComputer];
let set: string;
let guide: string;

beforeEach(async () => {
  service = await testCloudService();
  const [a, b, c] = [new TestComputer(service), new TestComputer(service), new TestComputer(service)];
  computers = [a, b, c];
  [set, guide] = ['Set', 'Guide'].map((title) => a.guides.create({ title }).id) as [string, string];
  a.guides.update(set, { settings: { reusable: true } });
  for (const title of ['One', 'Two']) a.steps.create(set, { title });
  a.steps.create(guide, { title: 'Own' });
  a.shared.insert(set, guide, null);
  await a.sync.keep([guide, set]);
  await b.downloadAll();
  const { cloudOnly } = await c.sync.status();
  await c.sync.download(cloudOnly.find(({ title }) => title === 'Guide')!.id);
  await comeToRest(computers);
});

/** Linked ones with a star. */
const shown = () =>
  computers.map(({ steps }) =>
    steps
      .list(guide)
      .map(({ title, settings }) => title + (settings.sharedFrom ? '*' : ''))
      .join(' '),
  );

it('linked steps come back with those of their set after another computer edited the guide without them', async () => {
  const [a, b] = computers;
  b.rename(set, 'Renamed');
  await b.sync.run();
  a.steps.trash(a.steps.list(set).map(({ id }) => id));
  a.rename(guide, 'Typed');
  expect(await a.sync.run()).toMatchObject({ conflicts: 1 });
  await b.sync.run();
  b.rename(guide, 'Typed again');
  await b.sync.run();
  await a.sync.resolve(set, 'mine');
  a.steps.restore(a.steps.listTrash(set).map(({ id }) => id));
  await comeToRest(computers);
  expect(shown()).toEqual(['Own One* Two*', 'Own One* Two*', 'Own One* Two*']);
});

const idsOf = ({ steps }: TestComputer, id: string, titles: string[]) =>
  steps.list(id).flatMap((step) => (titles.includes(step.title) ? step.id : []));

it('asks nobody about a guide whose upload was lost while its set changed', async () => {
  const [a, b] = computers;
  a.rename(guide, 'Typed');
  service.fault('POST */finish', 'drop');
  await a.sync.run();
  b.steps.update(b.steps.list(set)[0]!.id, { title: 'New' });
  b.shared.sync();
  await b.sync.run();
  expect(await a.sync.run()).toMatchObject({ conflicts: 0 });
  await comeToRest(computers);
  expect(shown()).toEqual(['Own New* Two*', 'Own New* Two*', 'Own New* Two*']);
  expect(b.titles()).toEqual(['Typed']);
});

const linkedOn = (computer: TestComputer) => idsOf(computer, guide, ['One', 'Two']);

it.each<[string, number, (b: TestComputer) => unknown]>([
  [
    'had linked steps follow their set',
    0,
    (b) => {
      b.steps.update(idsOf(b, set, ['One'])[0]!, { title: 'New' });
      b.steps.trash(idsOf(b, set, ['Two']));
      b.steps.create(set, { title: 'Three' });
    },
  ],
  [
    'moved linked steps',
    1,
    (b) => b.steps.move(linkedOn(b), { kind: 'before', id: b.steps.list(guide)[0]!.id }),
  ],
  [
    'removed linked steps',
    1,
    (b) => b.shared.remove(guide, b.steps.list(guide)[1]!.settings.sharedFrom!.insertId),
  ],
])('another computer %s while their guide was edited here: %i conflicts', async (_, conflicts, edit) => {
  const [a, b, c] = computers;
  a.steps.update(idsOf(a, guide, ['Own'])[0]!, { title: 'Typed' });
  edit(b);
  await comeToRest([b, c]);
  expect(await a.sync.run()).toMatchObject({ conflicts });
  if (conflicts > 0) return;
  await comeToRest(computers);
  expect(shown()).toEqual(Array(3).fill('Typed New* Three*'));
});

it.each<[string, (a: TestComputer, b: TestComputer) => unknown]>([
  [
    'a version that still linked them',
    async (a, b) => {
      const version = b.library.versions.create(guide).id;
      a.shared.unlink(guide, a.steps.list(guide)[1]!.settings.sharedFrom!.insertId);
      a.steps.update(idsOf(a, guide, ['One'])[0]!, { title: 'Typed' });
      await comeToRest([a, b]);
      b.library.versions.restore(version);
    },
  ],
  [
    'steps that it made reusable',
    async (a, b) => {
      a.shared.remove(guide, a.steps.list(guide)[1]!.settings.sharedFrom!.insertId);
      for (const title of ['Typed', 'More']) a.steps.create(guide, { title });
      await comeToRest([a, b]);
      const made = b.shared.create(guide, idsOf(b, guide, ['Typed', 'More']), 'Other').id;
      b.steps.update(b.steps.list(made)[0]!.id, { title: 'Typed elsewhere' });
      b.shared.sync();
    },
  ],
])(
  'whoever keeps their own copy in a conflict keeps its words, though the other computer had %s',
  async (_, change) => {
    const [a, b] = computers;
    await change(a, b);
    a.steps.update(idsOf(a, guide, ['Own'])[0]!, { description: '<p>Here</p>' });
    const titles = a.steps.list(guide).map(({ title }) => title);
    await b.sync.run();
    expect(await a.sync.run()).toMatchObject({ conflicts: 1 });
    await a.sync.resolve(guide, 'mine');
    await comeToRest([b, a]);
    for (const { steps } of [a, b]) expect(steps.list(guide).map(({ title }) => title)).toEqual(titles);
  },
);

it.each([
  ['before the other', { kind: 'before' as const }, 'Own Two* One*'],
  ['into the other', { kind: 'inside' as const }, 'Own One* Two*'],
])(
  'asks nobody about a guide that is edited while a step of its set is moved %s',
  async (_, target, expected) => {
    const [a, b] = computers;
    const [one, two] = a.steps.list(set).map(({ id }) => id) as [string, string];
    a.steps.move([two], { ...target, id: one });
    a.shared.sync();
    b.guides.update(guide, { description: '<p>Typed</p>' });
    await a.sync.run();
    expect(await b.sync.run()).toMatchObject({ conflicts: 0 });
    await comeToRest(computers);
    expect(shown().slice(0, 2)).toEqual([expected, expected]);
    expect(a.guides.require(guide).description).toBe('<p>Typed</p>');
  },
);
