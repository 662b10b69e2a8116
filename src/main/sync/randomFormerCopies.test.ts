import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type BlurMark, isBlur } from '@shared/annotations';
import type { Step } from '@shared/records';
import { expect, test } from 'vitest';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { TestComputer } from '../../../test/support/cloudService/testComputer';
import { picker, seeds } from '../../../test/support/cloudService/unsteady';
import { picture } from '../service/testService';

const PICTURES = [1, 2].map((name) => `00000000-0000-4000-8000-00000000000${name}.png`);

/** Blurs that were moved in the set have places from here on. What somebody uncovers there may be hidden again. */
const MOVED = 100;

test.each(seeds(4))(
  'what a set hides is hidden in all steps that came from it, whatever a computer without the set did (seed %i)',
  { timeout: 60_000 },
  async (seed) => {
    const pick = picker(seed);
    const log: string[] = [];
    const service = await testCloudService();
    const [a, b, c] = [1, 2, 3].map(() => new TestComputer(service)) as [
      TestComputer,
      TestComputer,
      TestComputer,
    ];
    const [set, guide] = ['Set', 'Guide'].map((title) => a.guides.create({ title }).id) as [string, string];
    a.guides.update(set, { settings: { reusable: true } });
    for (const [place, file] of PICTURES.entries()) {
      writeFileSync(join(a.library.files.ensureDir(set), file), picture(place + 1));
      a.steps.create(set, { title: `Set ${place}`, imagePath: file });
    }
    a.steps.create(guide, { title: 'Own' });
    a.shared.insert(set, guide, null);
    await a.sync.keep([set, guide]);
    await b.downloadAll();
    const { cloudOnly } = await c.sync.status();
    await c.sync.download(cloudOnly.find(({ title }) => title === 'Guide')!.id);

    /** The places that the set hides, by picture, with the ids of their blurs. */
    const hidden = new Map(PICTURES.map((file) => [file, new Map<number, string>()]));
    /** The ids of blurs that somebody removed from a step of the guide. */
    const removed = new Set<string>();
    /** What somebody uncovered in a step of the guide, which copies and versions of that may show or not. */
    const uncovered = new Map<number, string>();
    /** A conflict or an earlier version may hide it again. */
    let isOpen = false;
    const isHidden = ({ annotations }: Pick<Step, 'annotations'>, x: number) =>
      annotations.some((mark) => isBlur(mark) && mark.x === x);

    function check(): void {
      const bare = [a, b, c].flatMap((computer, index) =>
        [...computer.steps.list(guide), ...computer.steps.listTrash(guide)].flatMap((step) =>
          [...(hidden.get(step.imagePath ?? '') ?? [])].flatMap(([x, id]) =>
            isHidden(step, x) || removed.has(id)
              ? []
              : `${x} in ${step.title}${step.deletedAt ? ' (deleted)' : ''} on ${'abc'[index]}`,
          ),
        ),
      );
      // Of a step that was deleted, another one may have taken over the id.
      const live = new Set(c.steps.list(guide).map(({ id }) => id));
      const coveredAgain = [a, b, c].flatMap(({ steps }) =>
        [...uncovered].filter(
          ([x, id]) => x < MOVED && !isOpen && live.has(id) && isHidden(steps.require(id), x),
        ),
      );
      expect([bare, coveredAgain], `seed ${seed}: ${log.join(' | ')}`).toEqual([[], []]);
    }

    function hide(computer: TestComputer, count: number): void {
      const { id, annotations, imagePath } = pick(computer.steps.list(set).filter((step) => step.imagePath));
      const blur: BlurMark = {
        kind: 'blur',
        id: `${count}`,
        x: count,
        y: 1,
        width: 1,
        height: 5,
        reason: 'manual',
      };
      const moved = pick([...annotations.filter(isBlur), null, null]);
      const marks = annotations.map((mark) => (mark === moved ? { ...moved, x: count + MOVED } : mark));
      computer.steps.setImageEdits(id, { crop: null, annotations: [...marks, blur] });
      const places = hidden.get(imagePath!)!;
      places.set(count, blur.id);
      if (moved) {
        places.delete(moved.x);
        places.set(count + MOVED, moved.id);
      }
    }

    function work({ steps, library, guides }: TestComputer, count: number): void {
      const live = steps.list(guide);
      const some = pick(live);
      const gone = pick(steps.listTrash(guide));
      const version = pick(library.versions.list(guide));
      const actions: Record<string, () => unknown> = {
        edit: () => some && steps.update(some.id, { description: `<p>${count}</p>` }),
        rename: () => some && steps.update(some.id, { title: `${count}` }),
        delete: () => live.length > 1 && steps.trash([some!.id]),
        restore: () => gone && steps.restore([gone.id]),
        'restore and edit'() {
          if (!gone) return;
          steps.restore([gone.id]);
          steps.update(gone.id, { description: `<p>${count}</p>` });
        },
        purge: () => gone && steps.purge([gone.id]),
        duplicate: () => some && steps.duplicate([some.id]),
        move: () => some && steps.move([some.id], { kind: 'end' }),
        'rename the guide': () => guides.update(guide, { title: `${count}` }),
        'save a version': () => library.versions.create(guide),
        'restore a version'() {
          if (!version) return;
          library.versions.restore(version.id);
          isOpen = true;
        },
        uncover() {
          const blur = pick(some?.annotations.filter(isBlur) ?? []);
          if (!some || !blur) return;
          const annotations = some.annotations.filter((mark) => mark !== blur);
          steps.setImageEdits(some.id, { crop: null, annotations });
          uncovered.set(blur.x, some.id);
          removed.add(blur.id);
        },
      };
      const name = pick(Object.keys(actions));
      log.push(`c ${name}`);
      actions[name]!();
    }

    async function rest(): Promise<void> {
      for (let isQuiet = false, rounds = 0; !isQuiet; rounds++) {
        expect(rounds, `seed ${seed}: ${log.join(' | ')}`).toBeLessThan(9);
        isQuiet = true;
        for (const computer of [c, a, b]) {
          const { pushed, pulled, conflicts } = await computer.sync.run();
          for (const { guideId, state } of conflicts > 0 ? (await computer.sync.status()).guides : [])
            if (state === 'conflict') {
              const choice = pick(['mine', 'cloud', 'both'] as const);
              log.push(`settle ${choice}`);
              isOpen = true;
              await computer.sync.resolve(guideId, choice);
            }
          if (computer.follow() + pushed + pulled + conflicts > 0) isQuiet = false;
        }
      }
    }

    for (let count = 10; count < 40; count++) {
      const action = pick(['work', 'work', 'work', 'hide', 'sync', 'sync']);
      if (action === 'work') work(c, count);
      else if (action === 'hide') {
        const computer = pick([a, b]);
        log.push(`${computer === a ? 'a' : 'b'} hides ${count}`);
        hide(computer, count);
        computer.shared.sync();
      } else {
        const computer = pick([a, b, c]);
        log.push(`${'abc'[[a, b, c].indexOf(computer)]} syncs`);
        await computer.sync.run();
      }
      if (count % 10 < 9) continue;
      await rest();
      log.push('rest');
      check();
    }
  },
);
