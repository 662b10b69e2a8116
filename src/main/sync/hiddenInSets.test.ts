import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { TestComputer } from '../../../test/support/cloudService/testComputer';
import { picture } from '../service/testService';

const PICTURE = '00000000-0000-4000-8000-000000000001.png';
const BLUR = { kind: 'blur', id: 'drawn', x: 1, y: 1, width: 5, height: 5, reason: 'manual' } as const;

let a: TestComputer;
let b: TestComputer;
/** A reusable set, a guide that uses it, and one that does so on the first computer only. */
let set: string;
let guide: string;
let local: string;

beforeEach(async () => {
  const service = await testCloudService();
  [a, b] = [new TestComputer(service), new TestComputer(service)];
  [set, guide, local] = ['Set', 'Guide', 'Local'].map((title) => a.guides.create({ title }).id) as [
    string,
    string,
    string,
  ];
  a.guides.update(set, { settings: { reusable: true } });
  writeFileSync(join(a.library.files.ensureDir(set), PICTURE), picture(1));
  a.steps.create(set, { title: 'Pictured', imagePath: PICTURE });
  a.steps.create(set, { title: 'Other' });
  a.steps.create(guide, { title: 'Own' });
  for (const id of [guide, local]) a.shared.insert(set, id, null);
  // The guide first, so that it would also arrive first.
  await a.sync.keep([guide, set]);
  await b.downloadAll();
  b.shared.sync();
  await rest();
});

/** Both follow their sets now and then, and sync until nothing is left to do. */
async function rest(): Promise<void> {
  for (let isQuiet = false, rounds = 0; !isQuiet; rounds++) {
    expect(rounds).toBeLessThan(5);
    isQuiet = true;
    for (const { sync, shared } of [b, a]) {
      const { pushed, pulled, conflicts } = await sync.run();
      if (shared.sync() + pushed + pulled + conflicts > 0) isQuiet = false;
    }
  }
}

const mark = (computer: TestComputer, blurs: (typeof BLUR)[]) => {
  const { id } = computer.steps.list(set)[0]!;
  computer.steps.setImageEdits(id, { crop: null, annotations: blurs });
};

const blursIn = ({ steps }: TestComputer, id: string) =>
  steps.list(id).find(({ title }) => title === 'Pictured')!.annotations.length;

const shown = () => [set, guide].flatMap((id) => [blursIn(a, id), blursIn(b, id)]).concat(blursIn(a, local));

it('hides at once in all linked copies what a set hides that arrives, until it is uncovered there', async () => {
  for (const blurs of [[BLUR], []]) {
    mark(b, blurs);
    b.shared.sync();
    await b.sync.run();
    // A guide's own step is edited meanwhile.
    a.steps.update(a.steps.list(guide).find(({ title }) => title === 'Own')!.id, { description: '<p>x</p>' });
    await a.sync.run();
    expect([set, local].map((id) => blursIn(a, id))).toEqual(blurs.length > 0 ? [1, 1] : [0, 1]);
    for (const { guideId, state } of (await a.sync.status()).guides)
      if (state === 'conflict') await a.sync.resolve(guideId, 'mine');
    await rest();
    expect(shown()).toEqual(Array(5).fill(blurs.length));
  }
});

it('keeps in a guide what its set hides when another computer edited the guide meanwhile', async () => {
  mark(b, [BLUR]);
  b.shared.sync();
  a.steps.update(a.steps.list(guide).find(({ title }) => title === 'Own')!.id, { description: '<p>x</p>' });
  await a.sync.run();
  await b.sync.run();
  expect(blursIn(b, guide)).toBe(1);
  await rest();
  expect(shown()).toEqual(Array(5).fill(1));
  // Whoever uncovers it in the set does so everywhere.
  mark(a, []);
  a.shared.sync();
  await a.sync.run();
  await b.sync.run();
  expect([blursIn(b, set), blursIn(b, guide)]).toEqual([0, 0]);
  await rest();
  expect(shown()).toEqual(Array(5).fill(0));
});

it.each(['mine', 'cloud', 'both'] as const)(
  'hides in all linked copies what their set hides after a conflict of the set (%s)',
  async (choice) => {
    mark(b, [BLUR]);
    b.shared.sync();
    a.steps.update(a.steps.list(set)[1]!.id, { title: 'Changed' });
    a.shared.sync();
    await a.sync.run();
    await b.sync.run();
    await b.sync.resolve(set, choice);
    await rest();
    expect(shown()).toEqual(Array(5).fill(1));
  },
);
