import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import type { CloudStandIn } from '../../../test/support/cloudService';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { comeToRest, TestComputer } from '../../../test/support/cloudService/testComputer';
import { duplicateGuide } from '../library/duplicateGuide';
import { picture } from '../service/testService';
import { comesFromHiding, packageFromDb } from '../transfer/guidePackage';

const PICTURE = '00000000-0000-4000-8000-000000000001.png';
const BLUR = { kind: 'blur', id: 'drawn', x: 1, y: 1, width: 5, height: 5, reason: 'manual' } as const;
const CROP = { x: 0, y: 0, width: 5, height: 5 };

let service: CloudStandIn;
let a: TestComputer;
let b: TestComputer;
/** On the first computer only. Its first step shows a name, and the details of the second one tell it. */
let source: string;
let record: string;
/** A guide with a copy of the second step, a set that was made of it, and a guide that uses the set. */
let guide: string;
let set: string;
let user: string;
/** A copy of the source, which goes on showing the name. */
let open: string;

beforeEach(async () => {
  service = await testCloudService();
  [a, b] = [new TestComputer(service), new TestComputer(service)];
  [source, guide, user] = ['Source', 'Guide', 'User'].map((title) => a.guides.create({ title }).id) as [
    string,
    string,
    string,
  ];
  writeFileSync(join(a.library.files.ensureDir(source), PICTURE), picture(1));
  record = a.steps.create(source, { title: 'Record', imagePath: PICTURE }).id;
  const save = a.steps.create(source, { title: 'Save' }).id;
  a.steps.importSteps([save], guide, null);
  open = duplicateGuide(a.guides, a.library.files, source).id;
  set = a.shared.create(source, [save], 'Set').id;
  a.shared.insert(set, user, null);
  await a.sync.keep([guide, set, user, open]);
  await b.downloadAll();
  await rest();
});

async function rest(): Promise<void> {
  for (const { sync, shared } of [a, b, a, b]) {
    expect(await sync.run()).toMatchObject({ conflicts: 0 });
    shared.sync();
  }
  for (const { sync } of [a, b]) expect(await sync.run()).toEqual({ pushed: 0, pulled: 0, conflicts: 0 });
}

/** Whether all copied steps of the guide keep their details back from others. */
const keepsBack = ({ library: { db } }: TestComputer, id: string) =>
  packageFromDb(db, id)
    .steps.filter(({ title }) => title === 'Save')
    .every(comesFromHiding);

const onBoth = (ids: string[]) => [a, b].flatMap((side) => ids.map((id) => keepsBack(side, id)));

it.each([
  ['a blur', { annotations: [BLUR], crop: null }],
  ['a crop', { annotations: [], crop: CROP }],
])('copied steps learn on all computers that their origin hides something later (%s)', async (_, edits) => {
  // Copies that the other computer made of them, too.
  const local = b.guides.create({ title: 'Local' }).id;
  b.steps.importSteps([b.steps.list(guide)[0]!.id], local, null);
  for (const side of [a, b]) {
    side.approve(guide);
    await rest();
  }
  const times = () => [guide, set, user].map((id) => a.guides.require(id).updatedAt);
  const before = times();
  expect(onBoth([guide, set, user])).toEqual(Array(6).fill(false));

  a.steps.setImageEdits(record, edits);
  expect(times()).toEqual(before);
  await rest();
  expect([...onBoth([guide, set, user]), keepsBack(b, local)]).toEqual(Array(7).fill(true));
  expect(onBoth([open])).toEqual([false, false]);
  expect([a, b].map((side) => side.stateOf(guide))).toEqual(['approved', 'approved']);
});

it.each(['a', 'b'])('nobody is asked when a guide was edited meanwhile (%s first)', async (first) => {
  b.rename(guide, 'From B');
  a.steps.setImageEdits(record, { annotations: [BLUR], crop: null });
  if (first === 'b') await b.sync.run();
  await rest();
  expect([a, b].map(({ guides }) => guides.require(guide).title)).toEqual(['From B', 'From B']);
  expect(onBoth([guide])).toEqual([true, true]);
});

it.each(['mine', 'cloud', 'both'] as const)('copied steps know it after a conflict (%s)', async (choice) => {
  a.rename(guide, 'From A');
  b.rename(guide, 'From B');
  a.steps.setImageEdits(record, { annotations: [BLUR], crop: null });
  await a.sync.run();
  expect(await b.sync.run()).toMatchObject({ conflicts: 1 });
  await b.sync.resolve(guide, choice);
  await rest();
  const copies = b.guides.list().flatMap(({ id }) => (id === open ? [] : id));
  expect(copies.map((id) => keepsBack(b, id))).toEqual(copies.map(() => true));
  expect(keepsBack(a, guide)).toBe(true);
});

it('copied steps learn it also while their guide is being sent', async () => {
  a.rename(guide, 'Typed');
  service.fault('POST */finish', () => a.steps.setImageEdits(record, { annotations: [BLUR], crop: null }));
  await rest();
  expect(onBoth([guide])).toEqual([true, true]);
});

it('copied steps learn it also while their guide follows a set whose conflict is open', async () => {
  a.steps.importSteps([a.steps.list(guide)[0]!.id], user, null);
  // It would tell the other computer.
  await a.sync.stop(guide, false);
  await rest();
  for (const [side, title] of [
    [b, 'From B'],
    [a, 'From A'],
  ] as const) {
    side.steps.create(set, { title });
    side.shared.sync();
    await side.sync.run();
  }
  await comeToRest([a, b]);
  a.steps.setImageEdits(record, { annotations: [BLUR], crop: null });
  await comeToRest([a, b]);
  // The set itself tells this computer so only after the conflict.
  const own = ({ library: { db } }: TestComputer) =>
    packageFromDb(db, user).steps.filter(({ settings }) => !settings.sharedFrom);
  expect([a, b].map((side) => own(side).map(comesFromHiding))).toEqual([[true], [true]]);
});
