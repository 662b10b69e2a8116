import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type BlurMark, isBlur } from '@shared/annotations';
import { turnStep } from '@shared/annotations/imageTransform';
import { beforeEach, expect, it } from 'vitest';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { TestComputer } from '../../../test/support/cloudService/testComputer';
import { picture } from '../service/testService';

const PICTURE = '00000000-0000-4000-8000-000000000001.png';
const AREA = { x: 1, y: 1, width: 50, height: 9 };
const WEAK: BlurMark = { kind: 'blur', id: 'weak', reason: 'manual', mode: 'pixelate', ...AREA };

let service: Awaited<ReturnType<typeof testCloudService>>;
let a: TestComputer;
let b: TestComputer;
let guide: string;

const mark = ({ steps }: TestComputer, annotations: readonly BlurMark[]) =>
  steps.setImageEdits(steps.list(guide)[0]!.id, { annotations: [...annotations], crop: null });

const modesIn = ({ steps }: TestComputer, id = guide) =>
  steps.list(id)[0]!.annotations.map((blur) => isBlur(blur) && (blur.mode ?? 'blur'));

beforeEach(async () => {
  service = await testCloudService();
  [a, b] = [new TestComputer(service), new TestComputer(service)];
  guide = a.guides.create({ title: 'Guide' }).id;
  writeFileSync(join(a.library.files.ensureDir(guide), PICTURE), picture(1));
  a.steps.create(guide, { title: 'Pictured', imagePath: PICTURE, annotations: [WEAK] });
  await a.sync.keep([guide]);
  await b.downloadAll();
});

async function rest(): Promise<void> {
  for (const { sync } of [a, b, a, b]) expect(await sync.run()).toMatchObject({ conflicts: 0 });
  for (const { sync } of [a, b]) expect(await sync.run()).toEqual({ pushed: 0, pulled: 0, conflicts: 0 });
}

const OVER_IT: BlurMark[] = [WEAK, { ...WEAK, id: 'strong', mode: 'solid' }];
const IN_ITS_PLACE: BlurMark[] = [{ ...WEAK, mode: 'solid' }];

it.each([
  ['over it', 'mine', OVER_IT],
  ['over it', 'both', OVER_IT],
  ['in its place', 'mine', IN_ITS_PLACE],
  ['in its place', 'cloud', IN_ITS_PLACE],
] as const)('a solid cover %s outlasts a conflict (%s) and older versions', async (_, choice, strong) => {
  const version = a.library.versions.create(guide).id;
  mark(b, strong);
  await b.sync.run();
  a.rename(guide, 'Typed');
  expect(await a.sync.run()).toMatchObject({ conflicts: 1 });
  await a.sync.resolve(guide, choice);
  await rest();
  for (const side of [a, b])
    for (const { id } of side.guides.list()) expect(modesIn(side, id)).toContain('solid');

  for (let times = 0; times < 3; times++) {
    a.library.versions.restore(version);
    await rest();
    for (const side of [a, b]) expect(modesIn(side)).toContain('solid');
  }
  // Whoever wants it weaker has it so, on both computers.
  mark(a, [WEAK]);
  await rest();
  expect([modesIn(a), modesIn(b)]).toEqual(Array(2).fill(['pixelate']));
});

it.each([
  ['enlarged', { height: 40 }],
  ['moved', { y: 30 }],
])('what a blur hides that was %s outlasts a conflict, whichever side wins', async (_, change) => {
  const wider = { ...WEAK, ...change };
  for (const choice of ['cloud', 'mine', 'both'] as const)
    for (const other of [[WEAK], []]) {
      for (const side of [a, b]) mark(side, [WEAK]);
      await a.sync.run();
      if ((await b.sync.run()).conflicts > 0) await b.sync.resolve(guide, 'cloud');
      await rest();
      mark(a, [wider]);
      mark(b, other);
      b.rename(guide, `Typed ${choice} ${other.length}`);
      await b.sync.run();
      expect(await a.sync.run()).toMatchObject({ conflicts: 1 });
      await a.sync.resolve(guide, choice);
      await rest();
      for (const { steps } of [a, b])
        expect(steps.list(guide)[0]!.annotations).toContainEqual(expect.objectContaining(change));
    }
});

it('covers that come back again and again have ids of their own', () => {
  const version = a.library.versions.create(guide).id;
  mark(a, IN_ITS_PLACE);
  for (const times of [1, 2, 3]) {
    a.library.versions.restore(version);
    const blurs = a.steps.list(guide)[0]!.annotations.filter(isBlur);
    expect(new Set(blurs.map(({ id }) => id)).size).toBe(blurs.length);
    mark(
      a,
      blurs.map((blur) => (blur.mode === 'solid' && blur.y === AREA.y ? { ...blur, y: 20 * times } : blur)),
    );
  }
});

it.each([
  ['mine', 'again', 1],
  ['both', 'again', 1],
  ['mine', WEAK.id, 1],
  ['both', WEAK.id, 1],
  // More than the service keeps.
  ['mine', WEAK.id, 11],
  ['both', WEAK.id, 11],
] as const)(
  'a text that is hidden again outlasts a conflict (%s, %s, %i revisions)',
  async (choice, id, revisions) => {
    mark(a, []);
    await rest();
    // An undo brings the same blur back.
    mark(a, [{ ...WEAK, id }]);
    for (let revision = 1; revision <= revisions; revision++) {
      a.rename(guide, `Typed ${revision}`);
      await a.sync.run();
    }
    b.rename(guide, 'Typed');
    expect(await b.sync.run()).toMatchObject({ conflicts: 1 });
    await b.sync.resolve(guide, choice);
    await rest();
    for (const side of [a, b])
      for (const { id } of side.guides.list()) expect(modesIn(side, id)).toEqual(['pixelate']);
  },
);

it('steps stay linked when a computer without their set restores an older version and wins the conflict', async () => {
  a.guides.update(guide, { settings: { reusable: true } });
  const user = a.guides.create({ title: 'User' }).id;
  a.shared.insert(guide, user, null);
  await a.sync.keep([user]);
  await a.sync.stop(guide, true);
  b.guides.delete([guide]);
  await b.downloadAll();
  const version = b.library.versions.create(user).id;
  mark(a, IN_ITS_PLACE);
  a.shared.sync();
  await a.sync.run();
  await b.sync.run();
  b.library.versions.restore(version);
  a.rename(user, 'Typed');
  await a.sync.run();
  expect(await b.sync.run()).toMatchObject({ conflicts: 1 });
  await b.sync.resolve(user, 'mine');
  await a.sync.run();
  expect(a.steps.list(user)[0]!.settings.sharedFrom).not.toBeNull();
  expect(modesIn(a, user)).toContain('solid');
});

it('a removed blur stays removed when this copy wins, whatever deleted duplicates hide', async () => {
  const duplicate = a.steps.duplicate([a.steps.list(guide)[0]!.id])[0]!;
  a.steps.trash([duplicate]);
  await a.sync.run();
  b = new TestComputer(service);
  await b.downloadAll();
  await rest();
  for (const blurs of [[WEAK, { ...WEAK, id: 'later', y: 20 }], [WEAK]]) {
    await rest();
    mark(a, blurs);
  }
  b.rename(guide, 'Typed');
  await b.sync.run();
  expect(await a.sync.run()).toMatchObject({ conflicts: 1 });
  await a.sync.resolve(guide, 'mine');
  await rest();
  expect([modesIn(a), modesIn(b)]).toEqual([['pixelate'], ['pixelate']]);
});

it('a removed blur stays removed when this copy wins, though the other computer turned the picture', async () => {
  const [step] = a.steps.list(guide);
  const turned = { picture: PICTURE, turn: 'flip-vertical', size: { width: 100, height: 60 } } as const;
  const file = '00000000-0000-4000-8000-000000000002.png';
  writeFileSync(join(a.library.files.ensureDir(guide), file), picture(2));
  a.steps.refreshImage(step!.id, file, turnStep(turned.turn, step!, turned.size), turned);
  await a.sync.run();
  mark(b, []);
  expect(await b.sync.run()).toMatchObject({ conflicts: 1 });
  await b.sync.resolve(guide, 'mine');
  await rest();
  expect([modesIn(a), modesIn(b)]).toEqual([[], []]);
});
