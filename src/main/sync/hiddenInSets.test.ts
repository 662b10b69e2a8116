import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type BlurMark, isBlur } from '@shared/annotations';
import { turnStep } from '@shared/annotations/imageTransform';
import type { ConflictChoice } from '@shared/cloud/sync';
import type { Step, StepState } from '@shared/records';
import { beforeEach, expect, it } from 'vitest';
import type { CloudStandIn } from '../../../test/support/cloudService';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { comeToRest, TestComputer } from '../../../test/support/cloudService/testComputer';
import { picker, seeds, unsteadily } from '../../../test/support/cloudService/unsteady';
import { Reply } from '../../../test/support/standInServer';
import { undoesBlurs } from '../db/stepSnapshots';
import { picture } from '../service/testService';

const PICTURE = '00000000-0000-4000-8000-000000000001.png';
const OTHER = '00000000-0000-4000-8000-000000000002.png';
const BLUR = { kind: 'blur', id: 'drawn', x: 1, y: 1, width: 5, height: 5, reason: 'manual' } as const;

let service: CloudStandIn;
let a: TestComputer;
let b: TestComputer;
/** A reusable set, a guide that uses it, and one that does so on the first computer only. */
let set: string;
let guide: string;
let local: string;

beforeEach(async () => {
  service = await testCloudService();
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

/** They follow their sets now and then, and sync until nothing is left to do. Answers whether a conflict of the set was settled. */
async function rest(pick = picker(1), computers = [b, a]): Promise<boolean> {
  let isSettled = false;
  await comeToRest(computers);
  for (let isQuiet = false, rounds = 0; !isQuiet; rounds++) {
    expect(rounds).toBeLessThan(8);
    isQuiet = true;
    for (const computer of computers) {
      const { sync } = computer;
      const { pushed, pulled, conflicts } = await sync.run();
      for (const { guideId, state } of conflicts > 0 ? (await sync.status()).guides : []) {
        if (state !== 'conflict') continue;
        await sync.resolve(guideId, pick(['mine', 'cloud', 'both']));
        isSettled ||= guideId === set;
      }
      if (computer.follow() + pushed + pulled + conflicts > 0) isQuiet = false;
    }
  }
  return isSettled;
}

const mark = (computer: TestComputer, blurs: BlurMark[]) => {
  const { id } = computer.steps.list(set)[0]!;
  computer.steps.setImageEdits(id, { crop: null, annotations: blurs });
};

const turnInSet = ({ steps, library }: TestComputer) => {
  const turn = 'flip-vertical';
  const size = { width: 100, height: 60 };
  const step = steps.list(set)[0]!;
  writeFileSync(join(library.files.ensureDir(set), OTHER), picture(2));
  steps.refreshImage(step.id, OTHER, turnStep(turn, step, size), { picture: PICTURE, turn, size });
};

const pictured = ({ steps }: TestComputer, id: string) =>
  steps.list(id).find(({ title }) => title === 'Pictured')!;

const blursIn = (computer: TestComputer, id: string) => pictured(computer, id).annotations.length;

const shown = () => [set, guide].flatMap((id) => [blursIn(a, id), blursIn(b, id)]).concat(blursIn(a, local));

it('hides at once in all linked copies what a set hides that arrives, until it is uncovered there', async () => {
  for (const blurs of [[BLUR], []]) {
    mark(b, blurs);
    b.shared.sync();
    await b.sync.run();
    // A guide's own step is edited meanwhile.
    a.steps.update(a.steps.list(guide).find(({ title }) => title === 'Own')!.id, { description: '<p>x</p>' });
    await a.sync.run();
    expect([set, local].map((id) => blursIn(a, id))).toEqual(Array(2).fill(blurs.length));
    await rest();
    expect(shown()).toEqual(Array(5).fill(blurs.length));
  }
});

it('hides in a guide that is brought here what its set hides here, but for what was uncovered in the guide', async () => {
  const other = { ...BLUR, id: 'other', x: 20 };
  mark(a, [other]);
  a.shared.sync();
  const { id } = a.steps.list(guide).find(({ title }) => title === 'Pictured')!;
  a.steps.setImageEdits(id, { crop: null, annotations: [] });
  await rest();
  b.guides.delete([guide]);
  mark(b, [other, BLUR]);
  await b.downloadAll();
  const shownBy = ({ steps }: TestComputer) => steps.require(id).annotations.map((mark) => mark.id);
  expect(shownBy(b)).toEqual([BLUR.id]);
  await b.sync.run();
  await a.sync.run();
  expect(shownBy(a)).toEqual([BLUR.id]);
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

it('leaves no blur behind where somebody moved it in a set, also in steps that lost their link', async () => {
  const c = await withoutSet();
  const other = a.guides.create({ title: 'Guide' }).id;
  a.shared.insert(set, other, null);
  await a.sync.keep([other]);
  await b.downloadAll();
  await c.downloadAll();
  c.guides.delete([set]);
  c.steps.update(pictured(c, other).id, { description: '<p>Here</p>' });
  await rest(undefined, [c, a, b]);
  // What is typed elsewhere meanwhile is no conflict.
  mark(a, [BLUR]);
  for (const id of [guide, other]) b.steps.update(b.steps.list(id).at(-1)!.id, { description: '<p>x</p>' });
  for (const { sync, shared } of [a, b, a, b]) {
    shared.sync();
    expect(await sync.run()).toMatchObject({ conflicts: 0 });
  }
  for (const [computer, blurs] of [
    [a, [{ ...BLUR, x: 10 }]],
    [b, [{ ...BLUR, x: 20 }]],
    // Who uncovers a text in the set can't know of steps without a link.
    [a, []],
  ] as const) {
    mark(computer, [...blurs]);
    await rest(undefined, [a, b, c]);
    const unlinked = blurs.length > 0 ? blurs : [{ ...BLUR, x: 20 }];
    for (const each of [a, b, c])
      expect([guide, other].map((id) => pictured(each, id).annotations)).toEqual([blurs, unlinked]);
  }
});

it('leaves no blur behind where somebody moved it in a set whose steps were removed from a guide', async () => {
  mark(a, [BLUR]);
  await rest();
  a.shared.remove(guide, pictured(a, guide).settings.sharedFrom!.insertId);
  await rest();
  const moved = { ...BLUR, x: 20 };
  mark(b, [moved]);
  await rest();
  a.rename(guide, 'Typed');
  await rest();
  expect([pictured(a, set), pictured(b, set), pictured(a, local)].map((step) => step.annotations)).toEqual(
    Array(3).fill([moved]),
  );
});

it('keeps in steps that lost their link what their set hides elsewhere since, while another computer types', async () => {
  const c = await withoutSet();
  mark(a, [BLUR]);
  await rest(undefined, [a, b, c]);
  const { id } = pictured(c, guide);
  c.steps.update(id, { description: '<p>Here</p>' });
  c.steps.setImageEdits(id, { crop: null, annotations: [] });
  await rest(undefined, [c, a, b]);
  const moved = { ...BLUR, x: 20 };
  mark(a, [moved]);
  a.shared.sync();
  b.rename(guide, 'Typed');
  await b.sync.run();
  await a.sync.run();
  expect(a.steps.require(id).annotations).toEqual([moved]);
  await rest(undefined, [a, b, c]);
  // They leave bare what somebody uncovered in them, however new.
  mark(a, [moved, { ...BLUR, id: 'new', x: 40 }]);
  a.shared.sync();
  a.steps.setImageEdits(id, { crop: null, annotations: [moved] });
  await rest(undefined, [a, b, c]);
  for (const { steps } of [a, b, c]) expect(steps.require(id).annotations).toEqual([moved]);
});

it.each(['mine', 'cloud', 'both'] as const)(
  'hides in all linked copies what their set hides after a conflict of the set (%s)',
  async (choice) => {
    mark(b, [BLUR]);
    b.shared.sync();
    turnInSet(a);
    a.shared.sync();
    await a.sync.run();
    await b.sync.run();
    expect(blursIn(b, guide)).toBe(1);
    await b.sync.resolve(set, choice);
    await rest();
    expect(shown()).toEqual(Array(5).fill(1));
  },
);

it('asks nobody to settle a conflict of a set again that another computer settled', async () => {
  mark(b, [BLUR]);
  b.shared.sync();
  a.guides.setTags([set], { add: ['Office'] });
  await a.sync.run();
  expect(await b.sync.run()).toMatchObject({ conflicts: 1 });
  await b.sync.resolve(set, 'cloud');
  // What the guides hide reaches the set here before the set itself does.
  for (const { sync } of [a, b, a]) expect(await sync.run()).toMatchObject({ conflicts: 0 });
  expect(await a.sync.badges()).toEqual({ [set]: 'synced', [guide]: 'synced' });
  expect(shown()).toEqual(Array(5).fill(1));
});

it('hides in all linked copies what a version of their set brings back after another computer uncovered it', async () => {
  mark(a, [BLUR]);
  const version = a.library.versions.create(set).id;
  a.shared.sync();
  await rest();
  mark(b, []);
  b.shared.sync();
  await rest();
  expect(shown()).toEqual(Array(5).fill(0));
  a.library.versions.restore(version);
  a.shared.sync();
  await rest();
  expect(shown()).toEqual(Array(5).fill(1));
});

/** A computer that has the guide without its set. */
async function withoutSet(): Promise<TestComputer> {
  const c = new TestComputer(service);
  for (const { id, title } of (await c.sync.status()).cloudOnly)
    if (title === 'Guide') await c.sync.download(id);
  return c;
}

const hideWithoutSet = (c: TestComputer) =>
  c.steps.setImageEdits(pictured(c, guide).id, { crop: null, annotations: [BLUR] });

it.each<[string, (before: StepState[], version: string) => unknown]>([
  ['undid that', (before) => a.steps.applySnapshot(guide, before, undoesBlurs([]))],
  ['restored them', () => a.steps.restore(a.steps.listTrash(guide).map(({ id }) => id))],
  ['restored a version', (_, version) => a.library.versions.restore(version)],
])(
  'a set hides what a computer without it hid in linked steps, after somebody removed them meanwhile and %s',
  async (_, bringBack) => {
    const c = await withoutSet();
    const before = a.steps.snapshot(guide);
    const version = a.library.versions.create(guide).id;
    a.shared.remove(guide, pictured(a, guide).settings.sharedFrom!.insertId);
    hideWithoutSet(c);
    for (const { sync } of [c, a]) expect(await sync.run()).toMatchObject({ conflicts: 0 });
    bringBack(before, version);
    a.shared.sync();
    expect([set, guide, local].map((id) => blursIn(a, id))).toEqual([1, 1, 1]);
    await rest(undefined, [a, b, c]);
    expect([...shown(), blursIn(c, guide)]).toEqual(Array(6).fill(1));
  },
);

it('a set hides what a computer without it hid in a step that was deleted and restored in the set', async () => {
  const c = await withoutSet();
  const { id } = a.steps.list(set)[0]!;
  a.steps.trash([id]);
  a.shared.sync();
  await a.sync.run();
  hideWithoutSet(c);
  expect(await c.sync.run()).toMatchObject({ conflicts: 1 });
  await c.sync.resolve(guide, 'cloud');
  await rest(undefined, [c, a, b]);
  a.steps.restore([id]);
  await rest(undefined, [a, b, c]);
  expect([...shown(), blursIn(c, guide)]).toEqual(Array(6).fill(1));
});

it.each<[string, ConflictChoice | null]>([
  ['before it heard of that', null],
  ['and kept its own guide', 'mine'],
  ['and took the other guide', 'cloud'],
  ['and kept both guides', 'both'],
])('a set hides on its replaced screenshot what a computer without it hid there %s', async (_, choice) => {
  const c = await withoutSet();
  const { id } = a.steps.list(set)[0]!;
  writeFileSync(join(a.library.files.ensureDir(set), OTHER), picture(2));
  a.steps.setImage(id, OTHER);
  a.shared.sync();
  hideWithoutSet(c);
  const [first, second] = choice ? [a, c] : [c, a];
  await first.sync.run();
  expect(await second.sync.run()).toMatchObject({ conflicts: choice ? 1 : 0 });
  if (choice) await second.sync.resolve(guide, choice);
  const pictures = () =>
    [set, guide, local]
      .map((id) => pictured(a, id))
      .concat(pictured(c, guide))
      .map(({ imagePath }) => imagePath);
  await rest(undefined, [c, a, b]);
  expect([...pictures(), ...shown()]).toEqual([...Array(4).fill(OTHER), ...Array(5).fill(0)]);
  a.steps.restoreOriginalImage(id);
  await rest(undefined, [a, b, c]);
  expect([...pictures(), ...shown()]).toEqual([...Array(4).fill(PICTURE), ...Array(5).fill(1)]);
});

it.each(['mine', 'cloud', 'both'] as const)(
  'a set hides again what a computer without it hid again, also after a conflict (%s)',
  async (choice) => {
    const c = await withoutSet();
    for (const blurs of [[BLUR], []]) {
      mark(a, blurs);
      a.shared.sync();
      await rest(undefined, [a, b, c]);
    }
    const { id } = c.steps.list(guide).find(({ title }) => title === 'Pictured')!;
    c.steps.setImageEdits(id, { crop: null, annotations: [BLUR] });
    c.rename(guide, 'Typed');
    await c.sync.run();
    a.guides.setTags([guide], { add: ['Office'] });
    expect(await a.sync.run()).toMatchObject({ conflicts: 1 });
    await a.sync.resolve(guide, choice);
    await rest(undefined, [a, b, c]);
    expect(shown()).toEqual(Array(5).fill(1));
  },
);

it.each([
  ['their set', 0],
  ['a guide', 1],
])('only what was uncovered in %s passes for no edit of the guide', async (where, conflicts) => {
  mark(a, [BLUR]);
  await rest();
  if (where === 'their set') mark(a, []);
  else b.steps.setImageEdits(pictured(b, guide).id, { crop: null, annotations: [] });
  // The connection breaks before the guide is sent.
  await a.sync.run();
  a.steps.update(a.steps.list(guide).find(({ title }) => title === 'Own')!.id, { description: '<p>x</p>' });
  for (const { sync } of [b, b, a])
    expect(await sync.run()).toMatchObject({ conflicts: sync === a.sync ? conflicts : 0 });
  if (conflicts === 0) await rest();
  expect([blursIn(a, guide), blursIn(b, guide)]).toEqual([conflicts, 0]);
});

it('a set hides again what a computer without it searched for after somebody had uncovered it', async () => {
  const c = await withoutSet();
  const found = { ...BLUR, reason: 'email' } as const;
  for (const blurs of [[found], []]) {
    mark(a, blurs);
    a.shared.sync();
    await rest(undefined, [a, b, c]);
  }
  const { id } = pictured(c, guide);
  c.steps.setImageEdits(id, { crop: null, annotations: [{ ...found, id: 'again' }] });
  await rest(undefined, [c, a, b]);
  a.rename(set, 'Renamed');
  await rest(undefined, [a, b, c]);
  expect([...shown(), blursIn(c, guide)]).toEqual(Array(6).fill(1));
});

it.each<[string, Partial<Step>]>([
  ['types', { description: '<p>x</p>' }],
  ['hides something', { annotations: [{ ...BLUR, id: 'own' }] }],
])('asks nobody about a guide in which somebody %s while its set uncovers a text', async (_, edit) => {
  const { id } = a.steps.create(guide, { title: 'Own', imagePath: PICTURE });
  mark(a, [BLUR]);
  await rest();
  mark(a, []);
  a.shared.sync();
  await a.sync.run();
  b.steps.write(id, edit);
  b.steps.touchGuides([guide]);
  for (const { sync } of [b, a]) expect(await sync.run()).toMatchObject({ conflicts: 0 });
  expect(shown()).toEqual(Array(5).fill(0));
  for (const { steps } of [a, b]) expect(steps.require(id)).toMatchObject(edit);
});

it.each(['mine', 'cloud', 'both'] as const)(
  'leaves in sight what a set uncovered after a conflict on a computer without it (%s)',
  async (choice) => {
    const c = await withoutSet();
    mark(a, [BLUR]);
    a.shared.sync();
    await rest(undefined, [a, b, c]);
    mark(a, []);
    a.shared.sync();
    await a.sync.run();
    c.steps.update(c.steps.list(guide).find(({ title }) => title === 'Own')!.id, { description: '<p>x</p>' });
    expect(await c.sync.run()).toMatchObject({ conflicts: 1 });
    await c.sync.resolve(guide, choice);
    await rest(undefined, [a, b, c]);
    expect(shown()).toEqual(Array(5).fill(0));
  },
);

it('asks nobody about what two computers hide in their set because a linked copy does', async () => {
  const c = await withoutSet();
  a.steps.update(a.steps.list(set)[1]!.id, { title: 'New' });
  const { id } = c.steps.list(guide).find(({ title }) => title === 'Pictured')!;
  c.steps.setImageEdits(id, { crop: null, annotations: [BLUR] });
  for (const { sync, shared } of [c, b, a, b, a, b]) {
    expect(await sync.run()).toMatchObject({ conflicts: 0 });
    shared.sync();
  }
  await rest();
  expect(shown()).toEqual(Array(5).fill(1));
  for (const { steps } of [a, b]) expect(steps.list(set)[1]!.title).toBe('New');
});

it.each([1, 2])(
  'asks nobody about a guide that only hides what its set does while another computer edits it (after %i passes)',
  async (passes) => {
    const other = a.guides.create({ title: 'Guide' }).id;
    a.steps.create(other, { title: 'Own' });
    a.shared.insert(set, other, null);
    await a.sync.keep([other]);
    await b.downloadAll();
    const c = await withoutSet();
    const step = (title: string, { steps }: TestComputer, id: string) =>
      steps.list(id).find((step) => step.title === title)!;
    const type = (description: string) => c.steps.update(step('Own', c, other).id, { description });
    const syncAll = async (computers: TestComputer[]) => {
      for (const { sync, shared } of computers) {
        expect(await sync.run()).toMatchObject({ conflicts: 0 });
        shared.sync();
      }
    };
    c.steps.setImageEdits(step('Pictured', c, guide).id, { crop: null, annotations: [BLUR] });
    type('<p>One</p>');
    await syncAll([c, ...Array(passes).fill([a, b]).flat()]);
    // It takes the copies out of their set, whose blurs they keep.
    c.steps.update(step('Other', c, other).id, { description: '<p>Here</p>' });
    for (const text of ['<p>Two</p>', '<p>Three</p>']) {
      type(text);
      await syncAll([c, a, b]);
      for (const computer of [a, b]) {
        expect(blursIn(computer, other)).toBe(1);
        expect(step('Own', computer, other).description).toBe(text);
      }
    }
    await syncAll([a, b, c, a, b, c]);
    expect([...shown(), blursIn(a, other), blursIn(b, other), blursIn(c, other)]).toEqual(Array(8).fill(1));
  },
);

it.each([
  ['after', 'came'],
  ['before', 'comes'],
])('no guide hides again what its set uncovered %s that %s to another computer', async (when) => {
  mark(a, [BLUR]);
  a.shared.sync();
  await rest();
  const c = await withoutSet();
  if (when === 'after') await c.downloadAll();
  mark(a, []);
  if (when === 'before') {
    await a.sync.run();
    await c.downloadAll();
  }
  for (const { sync } of [c, a, c, a, c]) await sync.run();
  expect([a, c].flatMap((computer) => [blursIn(computer, set), blursIn(computer, guide)])).toEqual([
    0, 0, 0, 0,
  ]);
});

it('a guide hides what its set hides again, also when a computer sent it that had yet to get the set', async () => {
  const c = await withoutSet();
  for (const blurs of [[BLUR], []]) {
    mark(a, blurs);
    a.shared.sync();
    await rest(undefined, [a, b, c]);
  }
  mark(b, [BLUR]);
  await b.sync.run();
  const { cloudOnly } = await c.sync.status();
  service.fault(`GET */guides/${cloudOnly[0]!.id}`, new Reply(500));
  a.rename(guide, 'Typed');
  expect(await a.sync.run()).toMatchObject({ pushed: 1, pulled: 0 });
  await c.downloadAll();
  expect(await c.sync.run()).toMatchObject({ pulled: 1 });
  expect([blursIn(c, set), blursIn(c, guide)]).toEqual([1, 1]);
});

it('leaves in sight what a set hid for a moment while a computer without it edited a linked guide', async () => {
  const c = await withoutSet();
  mark(a, [BLUR]);
  a.shared.sync();
  mark(a, []);
  // The copies there have yet to follow.
  await a.sync.run();
  await b.sync.run();
  b.shared.sync();
  c.steps.update(c.steps.list(guide).find(({ title }) => title === 'Own')!.id, { description: '<p>x</p>' });
  expect(await c.sync.run()).toMatchObject({ pushed: 1, conflicts: 0 });
  await rest(undefined, [b, c, a]);
  expect(shown()).toEqual(Array(5).fill(0));
  for (const { steps } of [a, b])
    expect(steps.list(guide).map(({ description }) => description)).toContain('<p>x</p>');
});

it.each([
  ['hid something in them and took that back', 1, [], [1, 1, 0, 0, 1]],
  // More than the service keeps.
  ['sent 11 revisions since the set hid something', 11, [], [1, 1, 1, 1, 1]],
  ['sent 11 revisions since the set hid something again', 11, [[BLUR], []], [1, 1, 1, 1, 1]],
] as const)(
  'linked copies follow their set after a computer without it %s',
  async (_, revisions, before, expected) => {
    const c = await withoutSet();
    const { id } = c.steps.list(guide).find(({ title }) => title === 'Pictured')!;
    for (const blurs of before) {
      mark(a, [...blurs]);
      a.shared.sync();
      await rest(undefined, [a, b, c]);
    }
    if (revisions === 1) {
      c.steps.setImageEdits(id, { crop: null, annotations: [BLUR] });
      await rest(undefined, [c, a, b]);
      c.steps.setImageEdits(id, { crop: null, annotations: [] });
    } else mark(a, [BLUR]);
    a.shared.sync();
    for (let revision = 1; revision <= revisions; revision++) {
      c.rename(guide, `Typed ${revision}`);
      await c.sync.run();
    }
    await rest(undefined, [a, b, c]);
    a.steps.update(a.steps.list(set)[1]!.id, { title: 'New' });
    a.shared.sync();
    await rest(undefined, [a, b, c]);
    for (const { steps } of [a, b, c]) expect(steps.list(guide).map(({ title }) => title)).toContain('New');
    expect(shown()).toEqual(expected);
  },
);

it.each<[string, Partial<BlurMark>[]]>([
  ['weaker', [{ mode: 'pixelate' }]],
  ['smaller', [{ width: 2 }]],
  ['into two', [{ width: 2 }, { id: 'new', x: 4, width: 2 }]],
  ['into a larger, weaker one', [{ id: 'new', height: 7, mode: 'pixelate' }]],
])('linked copies follow their set after a computer without it made a blur %s', async (_, changes) => {
  const solid: BlurMark = { ...BLUR, mode: 'solid' };
  const other: BlurMark = { ...solid, id: 'other', x: 30 };
  const left = changes.map((change) => ({ ...solid, ...change }));
  const copies = () => [a, b, c].map((computer) => pictured(computer, guide).annotations);
  const c = await withoutSet();
  mark(a, [solid]);
  a.shared.sync();
  await rest(undefined, [a, b, c]);
  for (const annotations of [[{ ...solid, width: 4 }], left])
    c.steps.setImageEdits(pictured(c, guide).id, { crop: null, annotations });
  await rest(undefined, [c, a, b]);
  expect(copies()).toEqual(Array(3).fill(left));
  mark(a, [solid, other]);
  a.shared.sync();
  await rest(undefined, [a, b, c]);
  expect(copies()).toEqual(Array(3).fill([other, ...left]));

  await c.downloadAll();
  await rest(undefined, [c, a, b]);
  mark(c, [other]);
  c.shared.sync();
  await rest(undefined, [c, a, b]);
  expect(copies()).toEqual(Array(3).fill([other]));
});

it.each<[string, string, Partial<BlurMark>, Partial<BlurMark>]>([
  ['weaker', 'smaller', { mode: 'pixelate' }, { width: 2 }],
  ['smaller', 'weaker', { width: 4 }, { mode: 'pixelate' }],
  ['smaller', 'smaller still', { width: 4 }, { width: 2 }],
])(
  'linked copies hide all that their set does after it made a blur %s that a computer without it made %s',
  async (_, __, inSet, inCopy) => {
    const solid: BlurMark = { ...BLUR, mode: 'solid' };
    const c = await withoutSet();
    for (const computers of [
      [a, b, c],
      [c, b, a],
    ]) {
      mark(a, [solid]);
      a.shared.sync();
      await rest(undefined, [a, b, c]);
      mark(a, [{ ...solid, ...inSet }]);
      c.steps.setImageEdits(pictured(c, guide).id, { crop: null, annotations: [{ ...solid, ...inCopy }] });
      await rest(undefined, computers);
      const copies = [a, b, c].map((computer) => pictured(computer, guide).annotations);
      expect(copies).toEqual(Array(3).fill([{ ...solid, ...inSet }]));
    }
  },
);

it('leaves in sight what somebody uncovered in a set after a computer without it hid that in two guides', async () => {
  const other = a.guides.create({ title: 'Guide' }).id;
  a.shared.insert(set, other, null);
  await a.sync.keep([other]);
  await b.downloadAll();
  const c = await withoutSet();
  for (const id of [guide, other]) {
    const step = c.steps.list(id).find(({ title }) => title === 'Pictured')!;
    c.steps.setImageEdits(step.id, { crop: null, annotations: [{ ...BLUR, id: `in ${id}` }] });
  }
  await rest(undefined, [c, a, b]);
  expect(shown()).toEqual(Array(5).fill(1));
  mark(a, []);
  a.shared.sync();
  await rest(undefined, [a, b, c]);
  expect([...shown(), ...[a, b, c].map((computer) => blursIn(computer, other))]).toEqual(Array(8).fill(0));
});

it('is sent back by no computer after a set got back a step that hides something', async () => {
  const c = await withoutSet();
  mark(b, [BLUR]);
  const [{ id }, other] = b.steps.list(set) as [Step, Step];
  for (const edit of [
    () => b.steps.trash([id]),
    () => b.steps.restore([id]),
    () => b.steps.update(other.id, { title: 'New' }),
  ]) {
    edit();
    b.shared.sync();
    await b.sync.run();
    for (const { sync, shared } of [c, a, c, a]) {
      expect(await sync.run()).toMatchObject({ pushed: 0 });
      shared.sync();
    }
  }
  expect(shown()).toEqual(Array(5).fill(1));
});

it('linked copies stay linked when their set changed before a computer without it sent their guide', async () => {
  const c = await withoutSet();
  b.steps.update(b.steps.list(set)[1]!.id, { title: 'Changed' });
  b.steps.create(set, { title: 'Added' });
  b.shared.sync();
  await b.sync.run();
  await c.sync.run();
  for (const title of ['Typed', 'Typed again']) {
    c.rename(guide, title);
    await c.sync.run();
  }
  await a.sync.run();
  mark(a, [BLUR]);
  a.shared.sync();
  expect(a.steps.list(guide).map(({ title }) => title)).toEqual(['Own', 'Pictured', 'Changed', 'Added']);
  expect(blursIn(a, guide)).toBe(1);
});

it.each([
  ['one of their steps', 1, 1],
  ['all of their steps', 1, 2],
  ['one of two copies', 2, 2],
])(
  'linked copies follow their set after a computer without it deleted %s and restored that later',
  async (_, copies, deleted) => {
    if (copies === 2) a.shared.insert(set, guide, null);
    await rest();
    const c = await withoutSet();
    const linked = c.steps.list(guide).filter(({ title }) => title !== 'Own');
    const ids = linked.slice(0, deleted).map(({ id }) => id);
    c.steps.trash(ids);
    await rest(undefined, [c, a, b]);
    mark(a, [BLUR]);
    a.rename(guide, 'Typed');
    await rest(undefined, [a, b, c]);
    c.steps.restore(ids);
    await rest(undefined, [c, a, b]);
    expect([...shown(), blursIn(c, guide)]).toEqual(Array(6).fill(1));
    a.steps.update(a.steps.list(set)[1]!.id, { title: 'New' });
    await rest(undefined, [a, b, c]);
    for (const { steps } of [a, b, c])
      expect(steps.list(guide).filter(({ title }) => title === 'New')).toHaveLength(copies);
  },
);

it('a set hides nothing more in steps that somebody unlinked from it', async () => {
  mark(a, [BLUR]);
  a.shared.sync();
  const before = a.steps.snapshot(guide);
  a.shared.unlink(guide, pictured(a, guide).settings.sharedFrom!.insertId);
  await rest();
  const c = await withoutSet();
  for (const blurs of [1, 2]) {
    mark(b, [BLUR, { ...BLUR, id: `${blurs}`, x: 10 * blurs }]);
    c.rename(guide, `Typed ${blurs}`);
    await rest(undefined, [b, c, a]);
    expect([a, b, c].map((computer) => blursIn(computer, guide))).toEqual([1, 1, 1]);
  }
  a.steps.applySnapshot(guide, before);
  await rest(undefined, [a, b, c]);
  expect(blursIn(c, guide)).toBe(blursIn(a, set));
});

it.each<[string, (c: TestComputer) => unknown]>([
  ['edited another step', (c) => c.steps.update(c.steps.list(guide)[0]!.id, { title: 'Own here' })],
  [
    'edited another linked step',
    ({ steps }) =>
      steps.update(steps.list(guide).find(({ title }) => title === 'Other')!.id, { title: 'Here' }),
  ],
  ['got the set', (c) => c.downloadAll()],
  [
    'edited the guide and got the set',
    async (c) => {
      c.rename(guide, 'Typed');
      await c.downloadAll();
    },
  ],
])(
  'leaves in sight what somebody uncovered in a guide after a computer without its set %s',
  async (_, change) => {
    const other = { ...BLUR, id: 'other', x: 30 };
    mark(a, [BLUR, other]);
    a.shared.sync();
    const c = await withoutSet();
    await rest(undefined, [a, b, c]);
    a.steps.setImageEdits(pictured(a, guide).id, { crop: null, annotations: [other] });
    await rest(undefined, [a, b, c]);
    const places = () =>
      [a, b, c].map((computer) => pictured(computer, guide).annotations.map((mark) => mark.id));
    expect(places()).toEqual(Array(3).fill([other.id]));
    for (const round of [1, 2]) {
      if (round === 1) await change(c);
      else c.rename(guide, 'Typed again');
      await rest(undefined, [c, a, b]);
      expect(places()).toEqual(Array(3).fill([other.id]));
    }
    const later = { ...BLUR, id: 'later', x: 50 };
    mark(a, [BLUR, other, later]);
    await rest(undefined, [a, b, c]);
    expect(places()).toEqual(Array(3).fill([other.id, later.id]));
  },
);

it('leaves in sight what somebody uncovered in a linked step and whose set they deleted later', async () => {
  mark(a, [BLUR]);
  await rest();
  b.steps.setImageEdits(pictured(b, guide).id, { crop: null, annotations: [] });
  await rest();
  b.guides.delete([set]);
  await rest();
  expect([a, b].map((computer) => blursIn(computer, guide))).toEqual([0, 0]);
  expect([set, local].map((id) => blursIn(a, id))).toEqual([1, 1]);
});

it('hides in steps what their set hides while somebody unlinks them on another computer', async () => {
  b.shared.unlink(guide, pictured(b, guide).settings.sharedFrom!.insertId);
  mark(a, [BLUR]);
  a.shared.sync();
  await rest();
  expect([blursIn(a, guide), blursIn(b, guide)]).toEqual([1, 1]);
});

/** What is done in the set, by the title that its second step is to have, or by what it is to hide. */
it.each<[string, ...(string | BlurMark[])[]]>([
  ['hid a text before', [BLUR], 'New'],
  ['hid a text since', 'New', [BLUR]],
  ['uncovered a text before', [], 'New'],
  ['uncovered a text since', 'New', []],
  ['typed a title once more', 'New', 'New'],
])(
  'guides show the last edition of a set that is no longer synced after somebody %s',
  async (_, ...edits) => {
    mark(a, [{ ...BLUR, id: 'other', x: 20 }]);
    await rest();
    await b.sync.stop(set, false);
    const edit = async (computer: TestComputer, change: string | BlurMark[]) => {
      if (typeof change !== 'string') mark(computer, change);
      else computer.steps.update(computer.steps.list(set)[1]!.id, { title: change });
      await rest();
      const titles = [a, b].map(({ steps }) => steps.list(guide).map(({ title }) => title));
      expect(titles).toEqual(Array(2).fill(['Own', ...computer.steps.list(set).map(({ title }) => title)]));
      for (const each of [a, b]) expect(blursIn(each, guide)).toBeGreaterThanOrEqual(blursIn(computer, set));
    };
    for (const change of edits) await edit(b, change);
    await edit(a, 'Newest');
  },
);

it('a copy of a guide hides what the set does on a computer that lacks that', async () => {
  const c = await withoutSet();
  await rest(undefined, [a, b, c]);
  const copy = c.guides.duplicate(guide).id;
  mark(a, [BLUR]);
  await rest(undefined, [a, b, c]);
  expect([guide, copy].map((id) => blursIn(c, id))).toEqual([1, 1]);
});

/** What a computer without the set does with a linked step, in two parts: before the set hides something, and after. */
it.each<[string, (c: TestComputer, id: string) => (() => unknown) | undefined]>([
  [
    'deleted them, and restored and edited them later',
    ({ steps }, id) => {
      steps.trash([id]);
      return () => {
        steps.restore([id]);
        steps.update(id, { description: '<p>Here</p>' });
      };
    },
  ],
  [
    'went back to a version from before they were purged',
    ({ steps, library }, id) => {
      const version = library.versions.create(guide).id;
      steps.trash([id]);
      steps.purge([id]);
      return () => library.versions.restore(version);
    },
  ],
  [
    'deleted one of them',
    ({ steps }) => void steps.trash([steps.list(guide).find(({ title }) => title === 'Other')!.id]),
  ],
  ['edited them', ({ steps }, id) => void steps.update(id, { description: '<p>Here</p>' })],
  [
    'duplicated and then deleted them, and restored them later',
    ({ steps }, id) => {
      steps.duplicate([id]);
      steps.trash([id]);
      return () => steps.restore([id]);
    },
  ],
])('steps hide what their set hides after a computer without it %s', async (_, change) => {
  const c = await withoutSet();
  const later = change(c, pictured(c, guide).id);
  await rest(undefined, [c, a, b]);
  mark(a, [BLUR]);
  a.shared.sync();
  await a.sync.run();
  later?.();
  await rest(undefined, [c, a, b]);
  for (const { steps } of [a, b, c]) {
    const copies = steps.list(guide).filter(({ title }) => title === 'Pictured');
    expect(copies.map(({ annotations }) => annotations.length)).toEqual(copies.map(() => 1));
  }
});

it('steps that a computer without their set deleted hide what it hides later, though their guide was edited there', async () => {
  const c = await withoutSet();
  const ids = c.steps.list(guide).flatMap(({ id, title }) => (title === 'Own' ? [] : id));
  const other = { ...BLUR, id: 'other', x: 20 };
  mark(a, [other]);
  await rest(undefined, [c, a]);
  c.steps.trash(ids);
  await rest(undefined, [c, a]);
  mark(a, [other, BLUR]);
  a.shared.sync();
  c.rename(guide, 'Typed');
  await rest(undefined, [c, a]);
  const deleted = c.steps.listTrash(guide).find(({ title }) => title === 'Pictured')!;
  expect(deleted.annotations).toEqual([other, BLUR]);
});

it.each<[string, (c: TestComputer) => unknown]>([
  ['was edited meanwhile', (c) => c.rename(guide, 'Typed')],
  [
    'was edited and sent before',
    async (c) => {
      for (const title of ['Typed', 'Typed again']) {
        c.rename(guide, title);
        await c.sync.run();
      }
      await rest(undefined, [a, b]);
    },
  ],
  [
    'cannot be read again',
    (c) => {
      const [{ cloudId }] = c.library.db.prepare('SELECT cloud_id AS cloudId FROM guide_sync').all() as [
        { cloudId: string },
      ];
      service.fault(`GET */guides/${cloudId}`, 'drop', Infinity);
    },
  ],
  [
    'was in a conflict',
    async (c) => {
      c.rename(guide, 'Typed');
      a.rename(guide, 'Typed elsewhere');
      await a.sync.run();
    },
  ],
  ['was held open', (c) => c.sync.hold(guide)],
])('linked copies follow a set that is brought to a computer where their guide %s', async (_, change) => {
  const c = await withoutSet();
  await change(c);
  const { cloudOnly } = await c.sync.status();
  const { id } = cloudOnly.find(({ title }) => title === 'Set')!;
  await c.sync.download(id);
  c.sync.hold(null);
  for (const { guideId, state } of (await c.sync.status()).guides)
    if (state === 'conflict') await c.sync.resolve(guideId, 'mine');
  await c.sync.run();
  mark(c, [BLUR]);
  c.steps.update(c.steps.list(set)[1]!.id, { title: 'New' });
  c.shared.sync();
  expect(blursIn(c, guide)).toBe(1);
  service.clearFaults();
  await rest(undefined, [c, a, b]);
  for (const { steps } of [a, b, c]) expect(steps.list(guide).map(({ title }) => title)).toContain('New');
  expect(shown()).toEqual(Array(5).fill(1));
});

it('keeps what a computer without the set hid when two conflicts about that guide are settled', async () => {
  const c = await withoutSet();
  c.steps.setImageEdits(pictured(c, guide).id, { crop: null, annotations: [BLUR] });
  for (const { guides } of [a, b]) guides.update(guide, { title: `Title ${guides === a.guides}` });
  await a.sync.run();
  for (const [{ sync }, choice] of [
    [c, 'both'],
    [b, 'mine'],
  ] as const) {
    expect(await sync.run()).toMatchObject({ conflicts: 1 });
    await sync.resolve(guide, choice);
  }
  await rest(undefined, [a, c, b]);
  expect([a, b, c].map((computer) => blursIn(computer, guide))).toEqual([1, 1, 1]);
});

it.each(seeds(3))(
  'shows the same in a set and its linked copies on all computers, and nothing that was hidden (seed %i)',
  { timeout: 60_000 },
  async (seed) => {
    const pick = picker(seed);
    const log: string[] = [];
    const c = await withoutSet();
    /** One computer gets the set in the midst of it. */
    const hasSet = ({ guides }: TestComputer) => guides.get(set) !== null;
    const { id: setInCloud } = (await c.sync.status()).cloudOnly.find(({ title }) => title === 'Set')!;
    /** What the blurs hide, by their places. */
    const hidden = new Set<number>();
    const uncovered = new Set<number>();
    /**
     * May show or not: two computers disagreed. A conflict may bring back what somebody had uncovered, to the set, and not to
     * all of its copies.
     */
    const open = new Set<number>();
    /** Uncovered in the local copy only, which may follow its set or not. */
    const own = new Set<number>();
    /** Who hid or uncovered each place since all were in step. */
    const touched = new Map<number, TestComputer>();
    const blursOf = ({ annotations }: Step) => annotations.filter(isBlur);
    /** Pixelated letters can be read. */
    const hiddenBy = (step: Step) => [
      ...new Set(blursOf(step).flatMap(({ x, mode }) => (mode === 'pixelate' ? [] : x))),
    ];
    const byPlace = (one: number, other: number) => one - other;
    const placesIn = (computer: TestComputer, id: string) => hiddenBy(pictured(computer, id)).sort(byPlace);

    function work(computer: TestComputer, count: number, action?: 'hide' | 'change the guide'): void {
      const { steps, guides, shared } = computer;
      const step = pictured(computer, hasSet(computer) ? set : guide);
      const other = steps.list(step.guideId).find(({ id }) => id !== step.id)!;
      const blurs = blursOf(step);
      const place = (x: number, from: Set<number>, to: Set<number>) => {
        from.delete(x);
        to.add(x);
        if ((touched.get(x) ?? computer) !== computer) open.add(x);
        touched.set(x, computer);
      };
      const change = (annotations: BlurMark[]) => steps.setImageEdits(step.id, { crop: null, annotations });
      const actions = {
        hide() {
          change([...blurs, { ...BLUR, id: `${count}`, x: 10 * count, mode: 'solid' }]);
          place(10 * count, uncovered, hidden);
        },
        /** What is left of the blur still hides. */
        weaken() {
          const some = pick(blurs);
          const weaker = pick([{ mode: 'blur' as const }, { width: 2 }]);
          change(
            blurs.map((blur) => (blur === some && blur.mode === 'solid' ? { ...blur, ...weaker } : blur)),
          );
        },
        /** With the same blur, as an undo does. */
        'hide again'() {
          const x = pick([...uncovered].filter((x) => !hiddenBy(step).includes(x)));
          if (x === undefined) return;
          change([...blurs.filter((blur) => blur.x !== x), { ...BLUR, id: `${x / 10}`, x }]);
          place(x, uncovered, hidden);
        },
        uncover() {
          const x = pick(hiddenBy(step));
          if (x === undefined || !hasSet(computer)) return;
          const weaker = pick([[], [{ ...BLUR, id: `${x / 10}`, x, mode: 'pixelate' as const }]]);
          change([...blurs.filter((blur) => blur.x !== x), ...weaker]);
          place(x, hidden, uncovered);
        },
        'uncover in a copy'() {
          const copy = pictured(a, local);
          const x = pick(hiddenBy(copy));
          if (x === undefined) return;
          const annotations = copy.annotations.filter((blur) => !isBlur(blur) || blur.x !== x);
          a.steps.setImageEdits(copy.id, { crop: null, annotations });
          own.add(x);
        },
        'change the set': () => hasSet(computer) && steps.update(other.id, { title: `${count}` }),
        'change the guide': () => guides.update(guide, { title: `${count}` }),
        follow: () => shared.sync(),
        /** The service keeps only the newest ones. */
        'drop old revisions'() {
          for (const { revisions } of service.guides.values()) revisions.splice(1);
        },
      };
      const name =
        action ?? pick([...(Object.keys(actions) as (keyof typeof actions)[]), 'weaken', 'weaken']);
      log.push(`${'abc'[[a, b, c].indexOf(computer)]} ${name} ${count}`);
      actions[name]();
    }

    for (let count = 1; count <= 40; count++) {
      work(pick([a, b, c]), count);
      if (count > 16 && !hasSet(c) && pick([true, false, false])) {
        log.push('c brings the set');
        const edit = () => work(c, count, 'change the guide');
        await unsteadily(service, c, pick, edit, () => c.sync.download(setInCloud));
        const { conflicts } = await c.sync.run();
        if (hasSet(c) && conflicts === 0) {
          work(c, count + 0.5, 'hide');
          c.shared.sync();
          expect(placesIn(c, guide), log.join(', ')).toEqual(expect.arrayContaining(placesIn(c, set)));
        }
      }
      if (pick([0, 0, 1])) await pick([a, b, c]).sync.run();
      if (count % 8 > 0) continue;
      if (await rest(pick, [c, b, a])) for (const place of uncovered) open.add(place);
      log.push('rest');
      const inSet = placesIn(a, set);
      const inCopy = placesIn(a, local);
      const all = [
        inSet,
        placesIn(b, set),
        placesIn(c, hasSet(c) ? set : guide),
        placesIn(a, guide),
        placesIn(b, guide),
        placesIn(c, guide),
        [...inCopy.filter((place) => !own.has(place)), ...inSet.filter((place) => own.has(place))].sort(
          byPlace,
        ),
      ];
      const shown = all.map((places) => places.filter((place) => !open.has(place)));
      expect(shown, log.join(', ')).toEqual(Array(7).fill(shown[0]));
      expect(shown[0], log.join(', ')).toEqual(
        expect.arrayContaining([...hidden].filter((place) => !open.has(place))),
      );
      touched.clear();
      for (const place of open) {
        const count = all.filter((places) => places.includes(place)).length;
        if (count > 0 && count < all.length) continue;
        open.delete(place);
        for (const [known, isSo] of [
          [hidden, count > 0],
          [uncovered, count === 0],
        ] as const)
          if (isSo) known.add(place);
          else known.delete(place);
      }
      const left = new Set(blursOf(pictured(a, set)).map(({ x }) => x));
      for (const place of own) if (!left.has(place)) own.delete(place);
    }
  },
);
