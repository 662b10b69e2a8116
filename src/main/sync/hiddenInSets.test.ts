import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type BlurMark, isBlur } from '@shared/annotations';
import { turnStep } from '@shared/annotations/imageTransform';
import type { Step } from '@shared/records';
import { beforeEach, expect, it } from 'vitest';
import type { CloudStandIn } from '../../../test/support/cloudService';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { comeToRest, TestComputer } from '../../../test/support/cloudService/testComputer';
import { picker, seeds, unsteadily } from '../../../test/support/cloudService/unsteady';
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

const _hideWithoutSet = (c: TestComputer) =>
  c.steps.setImageEdits(pictured(c, guide).id, { crop: null, annotations: [BLUR] });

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

/** What is done in the set, by the title that its second step is to have, or by what it is to hide. */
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
    // Ordinary copies of a linked step hide for themselves.
    const copies = steps
      .list(guide)
      .filter(({ title, settings }) => title === 'Pictured' && settings.sharedFrom);
    expect(copies.map(({ annotations }) => annotations.length)).toEqual([1]);
  }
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
        'change the set': () => hasSet(computer) && steps.update(other.id, { title: `${count}` }),
        'change the guide': () => guides.update(guide, { title: `${count}` }),
        follow: () => shared.sync(),
        /** The service keeps only the newest ones. */
        'drop old revisions'() {
          for (const { revisions } of service.guides.values()) revisions.splice(1);
        },
      };
      const names = Object.keys(actions) as (keyof typeof actions)[];
      // Linked steps are edited in their set.
      const name = action ?? (hasSet(computer) ? pick([...names, 'weaken', 'weaken']) : 'change the guide');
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
      const all = [
        placesIn(a, set),
        placesIn(b, set),
        placesIn(c, hasSet(c) ? set : guide),
        placesIn(a, guide),
        placesIn(b, guide),
        placesIn(c, guide),
        placesIn(a, local),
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
    }
  },
);
