import { randomUUID } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isBlur } from '@shared/annotations';
import { turnStep } from '@shared/annotations/imageTransform';
import type { Step, StepState } from '@shared/records';
import { expect, test } from 'vitest';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { TestComputer } from '../../../test/support/cloudService/testComputer';
import { picker, seeds } from '../../../test/support/cloudService/unsteady';
import { undoesBlurs } from '../db/stepSnapshots';
import { picture } from '../service/testService';

const SIZE = { width: 1000, height: 60 };

test.each(seeds(3, 9))(
  'what anybody hides on a picture of a set stays hidden wherever that shows again (seed %i)',
  { timeout: 60_000 },
  async (seed) => {
    const pick = picker(seed);
    const log: string[] = [];
    const service = await testCloudService();
    const [a, b, c] = ['a', 'b', 'c'].map(() => new TestComputer(service)) as [
      TestComputer,
      TestComputer,
      TestComputer,
    ];
    const computers = [a, b, c];
    const [set, guide, local] = ['Set', 'Guide', 'Local'].map((title) => a.guides.create({ title }).id) as [
      string,
      string,
      string,
    ];
    /** By each picture the one that it was turned from, or itself. */
    const sources = new Map<string, string>();
    /** What was hidden, by where it is from the left: turning a picture upside down leaves it there. */
    const hidden = new Map<string, Set<number>>();
    const addPicture = ({ library }: TestComputer, source?: string): string => {
      const file = `${randomUUID()}.png`;
      writeFileSync(join(library.files.ensureDir(set), file), picture(sources.size));
      sources.set(file, source ?? file);
      if (!source) hidden.set(file, new Set());
      return file;
    };
    a.guides.update(set, { settings: { reusable: true } });
    for (const title of ['One', 'Two']) a.steps.create(set, { title, imagePath: addPicture(a) });
    a.steps.create(guide, { title: 'Own' });
    for (const id of [guide, local]) a.shared.insert(set, id, null);
    await a.sync.keep([set, guide]);
    await b.downloadAll();
    /** It lacks the set. */
    const { cloudOnly } = await c.sync.status();
    await c.sync.download(cloudOnly.find(({ title }) => title === 'Guide')!.id);

    /** A conflict of the set may leave a blur both as it was and as it is. */
    let isSettled = false;

    /** As undo keeps them. */
    const removed = new Map<TestComputer, StepState[]>();

    function hide({ steps }: TestComputer, step: Step | undefined, x: number): void {
      if (!step?.imagePath) return;
      const blur = { kind: 'blur', id: `${x}`, x, y: 1, width: 5, height: 5, reason: 'manual' } as const;
      steps.setImageEdits(step.id, { crop: null, annotations: [...step.annotations, blur] });
      hidden.get(sources.get(step.imagePath)!)!.add(x);
    }

    function work(computer: TestComputer, count: number): void {
      const { steps, shared, library } = computer;
      const linked = steps.list(guide).filter(({ id }) => a.steps.get(id)?.settings.sharedFrom);
      const inSet = pick(steps.list(computer === c ? guide : set));
      const version = pick(library.versions.list(guide));
      const withoutSet: Record<string, () => unknown> = {
        'rename the guide': () => computer.rename(guide, `${count}`),
      };
      const withSet: Record<string, () => unknown> = {
        'rename the guide': () => computer.rename(guide, `${count}`),
        'save a version': () => library.versions.create(guide),
        'restore a version': () => version && library.versions.restore(version.id),
        'restore from the trash': () => steps.restore(steps.listTrash(guide).map(({ id }) => id)),
        'hide in the set': () => hide(computer, inSet, 10 * count),
        replace: () => inSet && steps.setImage(inSet.id, addPicture(computer)),
        'restore the original': () => inSet?.originalImagePath && steps.restoreOriginalImage(inSet.id),
        turn() {
          if (!inSet?.imagePath) return;
          const turn = 'flip-vertical';
          const file = addPicture(computer);
          hidden.set(file, new Set(hidden.get(inSet.imagePath)));
          const edits = turnStep(turn, inSet, SIZE);
          steps.refreshImage(inSet.id, file, edits, { picture: inSet.imagePath, turn, size: SIZE });
        },
        'remove the linked steps'() {
          const { insertId } = linked[0]?.settings.sharedFrom ?? {};
          if (!insertId) return;
          removed.set(computer, steps.snapshot(guide));
          shared.remove(guide, insertId);
        },
        undo() {
          const before = removed.get(computer);
          if (before) steps.applySnapshot(guide, before, undoesBlurs([]));
          removed.delete(computer);
        },
        'delete in the set': () => inSet && steps.trash([inSet.id]),
        'restore in the set': () => steps.restore(steps.listTrash(set).map(({ id }) => id)),
      };
      const actions = computer === c ? withoutSet : withSet;
      const name = pick(Object.keys(actions));
      log.push(`${'abc'[computers.indexOf(computer)]} ${name} ${count}`);
      actions[name]!();
      if (pick([true, false])) shared.sync();
    }

    /** Somebody moves a blur in the set, or makes it smaller. Answers whether a step still has it as it was. */
    function change({ steps, shared }: TestComputer, count: number): (step: Step) => boolean {
      const { id, annotations, imagePath } = pick(steps.list(set)) ?? {};
      const blur = pick(annotations?.filter(isBlur) ?? []);
      if (!blur) return () => false;
      const source = sources.get(imagePath!)!;
      const changed = pick([
        { ...blur, x: 400 + 10 * count },
        { ...blur, width: blur.width - 1 },
      ]);
      log.push(`changes ${blur.x} to ${changed.x}, ${changed.width} wide`);
      const marks = annotations!.map((mark) => (mark === blur ? changed : mark));
      steps.setImageEdits(id!, { crop: null, annotations: marks });
      hidden.get(source)!.delete(blur.x);
      hidden.get(source)!.add(changed.x);
      shared.sync();
      return (step) =>
        sources.get(step.imagePath ?? '') === source &&
        step.annotations.some((mark) => isBlur(mark) && mark.x === blur.x && mark.width === blur.width);
    }

    async function rest(): Promise<void> {
      for (let isQuiet = false, rounds = 0; !isQuiet; rounds++) {
        expect(rounds, `seed ${seed}: ${log.join(' | ')}`).toBeLessThan(9);
        isQuiet = true;
        for (const computer of computers) {
          const { pushed, pulled, conflicts } = await computer.sync.run();
          for (const { guideId, state } of conflicts > 0 ? (await computer.sync.status()).guides : [])
            if (state === 'conflict') {
              const choice = pick(['mine', 'cloud', 'both'] as const);
              log.push(`${'abc'[computers.indexOf(computer)]} settles ${choice}`);
              isSettled ||= guideId === set;
              await computer.sync.resolve(guideId, choice);
            }
          if (computer.follow() + pushed + pulled + conflicts > 0) isQuiet = false;
        }
      }
      log.push('rest');
    }

    function check(isLeft: (step: Step) => boolean = () => false): void {
      const wrong = computers.flatMap(({ guides, steps }, index) =>
        guides.list({ ids: [set, guide, local] }).flatMap(({ id, title }) =>
          steps.list(id).flatMap((step) => {
            const places = [...(hidden.get(sources.get(step.imagePath ?? '') ?? '') ?? [])];
            const isBare = (x: number) => !step.annotations.some((mark) => isBlur(mark) && mark.x === x);
            const found = [...places.filter(isBare), ...(isLeft(step) ? ['a blur as it was'] : [])];
            return found.map((what) => `${what} in ${step.title} of ${title} on ${'abc'[index]}`);
          }),
        ),
      );
      expect(wrong, `seed ${seed}: ${log.join(' | ')}`).toEqual([]);
    }

    for (let count = 1; count <= 36; count++) {
      work(pick(computers), count);
      if (pick([true, false])) {
        const computer = pick(computers);
        log.push(`${'abc'[computers.indexOf(computer)]} syncs`);
        await computer.sync.run();
      }
      if (count % 12 > 0) continue;
      await rest();
      check();
      const isLeft = change(pick([a, b]), count);
      await rest();
      // The others may tell of steps that are gone only with their next edit.
      pick(computers).rename(guide, 'Edited');
      await rest();
      check((step) => !isSettled && isLeft(step));
    }
  },
);
