import { expect, it } from 'vitest';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { TestComputer } from '../../../test/support/cloudService/testComputer';
import { picker, seeds, unsteadily } from '../../../test/support/cloudService/unsteady';

/** The titles of all steps on a computer: in its guides and in their versions. */
function everything({ guides, steps, library: { versions } }: TestComputer): string[] {
  return guides.list().flatMap(({ id }) => {
    const saved = versions.list(id).flatMap((version) => versions.get(version.id)!.steps);
    return [...steps.snapshot(id, { text: true }), ...saved].map(({ title }) => title ?? '');
  });
}

it.each(seeds(2))(
  'loses no edit through random passes, faults and restarts (seed %i)',
  { timeout: 120_000 },
  async (seed) => {
    const pick = picker(seed);
    const service = await testCloudService();
    const [a, b] = [new TestComputer(service), new TestComputer(service)];
    const first = ['One', 'Two'].map((title) => a.guides.create({ title }).id);
    await a.sync.keep(first);
    const sides = [
      { computer: a, ids: first, edits: [] as string[] },
      { computer: b, ids: await b.downloadAll(), edits: [] as string[] },
    ];
    /** Only a decision of the person may move an edit out of the guides. */
    const overruled = new Set<string>();
    const live = ({ guides, steps }: TestComputer, ids = guides.list().map(({ id }) => id)) =>
      ids.flatMap((id) => steps.snapshot(id, { text: true }).map(({ title }) => title ?? ''));

    for (let round = 0; round < 250; round += 1) {
      const { computer, ids, edits } = pick(sides);
      const edit = () => {
        const title = `Edit ${sides[0]!.edits.length + sides[1]!.edits.length}`;
        computer.steps.create(pick(ids), { title });
        edits.push(title);
      };
      const action = pick(['edit', 'pass', 'pass', 'pass', 'resolve']);
      if (action === 'edit') {
        edit();
        continue;
      }
      const conflict = (await computer.sync.status()).guides.find(({ state }) => state === 'conflict');
      await unsteadily(service, computer, pick, edit, async () => {
        if (action !== 'resolve' || !conflict) return computer.tick();
        const choice = pick(['both', 'both', 'both', 'cloud', 'mine'] as const);
        const before = edits.length;
        const place = ids.indexOf(conflict.guideId);
        if (choice !== 'both')
          for (const side of sides)
            for (const title of live(side.computer, [side.ids[place]!])) overruled.add(title);
        await Promise.resolve(computer.sync.resolve(conflict.guideId, choice)).catch(() => {});
        for (const title of edits.slice(before)) overruled.add(title);
      });
    }

    const inGuides = new Set([...live(a), ...live(b)]);
    for (const { computer, edits } of sides) {
      expect(everything(computer)).toEqual(expect.arrayContaining(edits));
      expect(edits.filter((title) => !inGuides.has(title) && !overruled.has(title))).toEqual([]);
    }
    for (const { computer } of [...sides, ...sides]) {
      await computer.sync.run();
      for (const { guideId, state } of (await computer.sync.status()).guides)
        if (state === 'conflict') await computer.sync.resolve(guideId, 'both');
    }
    expect(live(a, first)).toEqual(live(b, sides[1]!.ids));
  },
);
