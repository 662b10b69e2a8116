import type { Guide, StepState } from '@shared/records';
import { flattenSteps } from '@shared/steptree';
import { expect, it } from 'vitest';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { comeToRest, TestComputer } from '../../../test/support/cloudService/testComputer';
import { picker, seeds, unsteadily } from '../../../test/support/cloudService/unsteady';

interface Side {
  computer: TestComputer;
  set: string;
  guides: string[];
}

/** What an approval vouches for, without ids. */
function textOf({ title, settings }: Pick<Guide, 'title' | 'settings'>, steps: StepState[]): string {
  const all = new Map(steps.map((step) => [step.id, step]));
  const outline = flattenSteps(steps).map(({ id, number }) => {
    const { title, description } = all.get(id)!;
    return `${number} ${title} ${description}`;
  });
  return [title, JSON.stringify(settings.sop), ...outline].join('\n');
}

const shown = ({ guides, steps }: TestComputer, id: string) =>
  textOf(
    guides.require(id),
    steps.snapshot(id, { text: true }).filter(({ deletedAt }) => !deletedAt),
  );

const linkedIn = ({ steps }: TestComputer, id: string) =>
  steps
    .list(id)
    .flatMap(({ title, settings }) => (settings.sharedFrom ? { title, ...settings.sharedFrom } : []));

const titlesIn = ({ steps }: TestComputer, id: string) => steps.list(id).map(({ title }) => title);

it.each(seeds(2))(
  'keeps approvals, reviews, links and steps through random work on two computers (seed %i)',
  { timeout: 180_000 },
  async (seed) => {
    const pick = picker(seed);
    const service = await testCloudService();
    const [a, b] = [new TestComputer(service), new TestComputer(service)];
    const set = a.guides.create({ title: 'Set' }).id;
    a.guides.update(set, { settings: { reusable: true } });
    for (const title of ['Set 1', 'Set 2']) a.steps.create(set, { title });
    const guides = ['One', 'Two'].map((title) => a.guides.create({ title }).id);
    for (const id of guides) {
      a.steps.create(id, { title: `First ${id}` });
      a.shared.insert(set, id, null);
      a.steps.create(id, { title: `Last ${id}` });
    }
    await a.sync.keep([set, ...guides]);
    // Earlier versions gave every guide an id of its own on each computer.
    const take = (id: string) =>
      b.library.db.exec(`
        INSERT INTO guides (id, title, created_at, updated_at) VALUES ('${id}', '', '', '');
        INSERT INTO guide_sync VALUES ('${id}', 'another ${id}', 1, '', '', '');`);
    if (seed % 2) [set, ...guides].forEach(take);
    const [setOnB, ...guidesOnB] = (await b.downloadAll()) as [string, ...string[]];
    if (seed % 2) b.guides.delete([set, ...guides]);
    const sides: Side[] = [
      { computer: a, set, guides },
      { computer: b, set: setOnB, guides: guidesOnB },
    ];

    let count = 0;
    /** Titles of steps that the person deleted, with their guides. */
    const deleted = new Map<string, string>();
    /** How often each guide was approved on each computer. */
    const approvals = new Map<string, number>();

    function work({ computer, set, guides }: Side, index: number): void {
      const { steps, shared } = computer;
      const id = guides[index]!;
      count += 1;
      const own = steps.list(id).filter(({ settings }) => !settings.sharedFrom);
      const inSet = steps.list(set);
      const emptying = [
        () => inSet.length > 0 && steps.trash([pick(inSet).id]),
        () => {
          const live = titlesIn(computer, set);
          const gone = steps.listTrash(set).filter(({ title }) => !live.includes(title));
          steps.restore([...new Map(gone.map((step) => [step.title, step.id])).values()]);
        },
      ];
      pick([
        // With other ids, a copy that comes back finds its set only while both computers have the same of it.
        ...(seed % 2 ? [] : emptying),
        () => steps.create(id, { title: `Step ${count}`, after: pick(steps.list(id)).id }),
        () => steps.update(pick(own).id, { description: `<p>${count}</p>` }),
        () => computer.guides.setTags([id], { add: [`Tag ${count}`] }),
        () => {
          const gone = pick(own);
          if (own.length < 3) return;
          steps.trash([gone.id]);
          deleted.set(gone.title, id);
        },
        () => inSet[0] && steps.update(pick(inSet).id, { description: `<p>${count}</p>` }),
        () => steps.create(set, { title: `Set ${count + 2}` }),
        () => {
          const before = steps.snapshot(set, { text: true });
          shared.sync();
          const linked = linkedIn(computer, id);
          steps.trash(inSet.map((step) => step.id));
          shared.sync();
          // They are left as they are.
          expect(linkedIn(computer, id)).toEqual(linked);
          steps.applySnapshot(set, before);
        },
        () => computer.approve(set),
        () => computer.approve(id),
      ])();
      shared.sync();
    }

    async function review({ computer, guides }: Side, index: number): Promise<void> {
      const id = guides[index]!;
      const { updatedAt, settings } = computer.guides.require(id);
      const { remote } = settings.approval;
      if (!remote) {
        await computer.approval.request(id, {
          email: true,
          reviewer: 'bo@example.com',
          note: '',
          revision: `${count}.0`,
          expectedUpdatedAt: updatedAt,
          expectedContext: '[]',
          snapshot: { title: '', intro: '', steps: [] },
        });
        return;
      }
      const decision = {
        status: 'approved',
        decidedBy: 'bo@example.com',
        decidedAt: new Date().toISOString(),
      };
      Object.assign(service.reviews.get(remote.id)!, decision);
      await computer.approval.refresh(id);
    }

    function check(): void {
      for (const { computer, set, guides } of sides)
        for (const id of guides) {
          const key = `${id} ${computer === a}`;
          const { status, history, approvedVersionId } = computer.guides.require(id).settings.approval;
          const count = history.filter(({ action }) => action === 'approved').length;
          expect(count).toBeGreaterThanOrEqual(approvals.get(key) ?? 0);
          approvals.set(key, count);
          if (status === 'approved') {
            const { guide, steps } = computer.library.versions.content(approvedVersionId!, id)!;
            const text = shown(computer, id);
            const state = text === textOf(guide, steps) ? 'approved' : 'changed';
            expect([text, computer.stateOf(id)]).toEqual([text, state]);
          }

          const links = linkedIn(computer, id);
          // None while the set is empty.
          expect(new Set(links.map(({ insertId }) => insertId)).size).toBeLessThan(2);
          expect(links.filter(({ guideId }) => guideId !== set)).toEqual([]);
          const titles = titlesIn(computer, id);
          expect(titles).toEqual([...new Set(titles)]);
          expect(titles.filter((title) => title.startsWith('Set'))).toEqual(links.map(({ title }) => title));
        }
    }

    async function settle({ computer, guides }: Side): Promise<void> {
      for (const { guideId, state } of (await computer.sync.status()).guides)
        if (state === 'conflict') {
          await computer.sync.resolve(guideId, 'both');
          // The other computer's steps are taken, the deleted ones too.
          const place = guides.indexOf(guideId);
          for (const [title, id] of deleted)
            if (sides.some((side) => side.guides[place] === id)) deleted.delete(title);
        }
    }

    for (let round = 0; round < 150; round += 1) {
      const side = pick(sides);
      const index = pick([0, 1]);
      const action = pick(['work', 'work', 'review', 'pass', 'pass', 'settle']);
      if (action === 'work') work(side, index);
      else
        await unsteadily(
          service,
          side.computer,
          pick,
          () => work(side, index),
          () =>
            action === 'pass'
              ? side.computer.tick()
              : action === 'review'
                ? review(side, index)
                : settle(side),
        );
      check();
    }

    await comeToRest([a, b]);
    check();
    a.steps.create(set, { title: 'Set again' });
    for (let round = 0; round < 6; round += 1)
      for (const side of sides) {
        await side.computer.sync.run();
        await settle(side);
        side.computer.shared.sync();
        check();
      }
    for (const side of sides)
      expect(await side.computer.sync.run()).toEqual({ pushed: 0, pulled: 0, conflicts: 0 });
    const [onA, onB] = sides.map(({ computer, set, guides }) =>
      [set, ...guides].map((id) => shown(computer, id)),
    );
    expect(onA).toEqual(onB);
    for (const { computer, set, guides } of sides)
      for (const id of guides) {
        expect(linkedIn(computer, id).map(({ title }) => title)).toEqual(titlesIn(computer, set));
        expect(titlesIn(computer, id).filter((title) => deleted.has(title))).toEqual([]);
      }
  },
);
