import { randomUUID } from 'node:crypto';
import { setTimeout } from 'node:timers/promises';
import { isBlur } from '@shared/annotations';
import type { Step } from '@shared/records';
import { covers } from '@shared/rects';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { TestComputer } from '../../../test/support/cloudService/testComputer';
import { picker, seeds } from '../../../test/support/cloudService/unsteady';
import { storeImage } from '../library/images';
import { TestTransfer } from '../transfer/testTransfer';

/** Where each picture shows a secret. */
const SECRETS = [5, 20, 35].map((y) => ({ x: 5, y, width: 20, height: 10 }));
const TITLES = ['One', 'Two', 'Three'];

type Shown = Pick<Step, 'title' | 'annotations'>;

function secretsOn({ title, annotations }: Shown, isHidden: boolean): string[] {
  const blurs = annotations.filter(isBlur);
  return SECRETS.flatMap((secret, place) =>
    blurs.some((blur) => covers(blur, secret)) === isHidden ? `${title} ${place}` : [],
  );
}

// Among these the other computer soon deletes what the colleague hides.
test.each(seeds(5, 34))(
  'what a colleague hides stays hidden on two computers, whatever they delete and bring back (seed %i)',
  { timeout: 60_000 },
  async (seed) => {
    const pick = picker(seed);
    const service = await testCloudService();
    const [a, b] = [new TestComputer(service), new TestComputer(service)];
    const colleague = new TestTransfer();
    const guide = a.guides.create({ title: 'Guide' }).id;
    for (const [r, title] of TITLES.entries()) {
      const solid = { width: 60, height: 60, channels: 3, background: { r, g: 0, b: 0 } } as const;
      const png = await sharp({ create: solid }).png().toBuffer();
      a.steps.create(guide, { title, imagePath: storeImage(a.library.files, guide, png) });
      // Steps are told apart by their times.
      await setTimeout(2);
    }
    await a.sync.keep([guide]);
    await b.downloadAll();
    const log: string[] = [];
    /** What live steps have hidden so far, on each computer. Nobody uncovers anything. */
    const hidden = { a: new Set<string>(), b: new Set<string>() };

    function check(): void {
      for (const [name, { library }] of Object.entries({ a, b })) {
        const { steps, versions } = library;
        const known = hidden[name as keyof typeof hidden];
        const live = steps.list(guide);
        for (const secret of live.flatMap((step) => secretsOn(step, true))) known.add(secret);
        // A step that came back after it was deleted may have shown the picture from the file.
        const pictures = new Set(live.map(({ imagePath }) => imagePath));
        const earlier = versions
          .list(guide)
          .flatMap(({ id }) => versions.get(id)!.steps)
          .filter(({ picture }) => pictures.has(picture!.imagePath));
        const shown: Record<string, Shown[]> = {
          live,
          'in the trash': steps.listTrash(guide),
          'in a version': earlier.map(({ title, picture }) => ({ title, ...picture! })),
        };
        for (const [where, all] of Object.entries(shown)) {
          const bare = all.flatMap((step) => secretsOn(step, false)).filter((secret) => known.has(secret));
          expect(bare, `seed ${seed}: ${where} on ${name} after ${log.join(' | ')}`).toEqual([]);
        }
      }
    }

    async function send(from: TestTransfer, id: string, to: TestTransfer): Promise<string> {
      const [path] = (await from.api.share([id]))!;
      const { imported } = await to.api.import([to.pick(path!)], { folderId: null, conflict: 'replace' });
      return imported[0]!.guideId;
    }

    async function sync(): Promise<void> {
      for (let isQuiet = false; !isQuiet; ) {
        isQuiet = true;
        for (const { sync } of [a, b]) {
          const { pushed, pulled, conflicts } = await sync.run();
          if (conflicts > 0) await sync.resolve(guide, pick(['mine', 'cloud']));
          if (pushed + pulled + conflicts > 0) isQuiet = false;
        }
      }
    }

    function hide({ steps }: TestTransfer, id: string): void {
      const step = pick(steps.list(id));
      if (!step) return;
      const blur = { kind: 'blur', id: randomUUID(), reason: 'manual', mode: 'solid' } as const;
      const annotations = [...step.annotations, { ...blur, ...pick(SECRETS) }];
      steps.setImageEdits(step.id, { crop: null, annotations });
    }

    function work(name: string, { library }: TestComputer): void {
      const { steps, versions } = library;
      const live = pick(steps.list(guide));
      const gone = pick(steps.listTrash(guide));
      const version = pick(versions.list(guide));
      const actions: Record<string, () => unknown> = {
        hide: () => hide(library, guide),
        delete: () => live && steps.trash([live.id]),
        'take out of the trash': () => gone && steps.restore([gone.id]),
        'save a version': () => versions.create(guide),
        'restore a version': () => version && versions.restore(version.id),
      };
      const action = pick(Object.keys(actions));
      log.push(`${name} ${action}`);
      actions[action]!();
    }

    /** A step that came back beside its deleted self, which was taken out of the trash, is another one from then on. */
    const isTwice = ({ steps }: TestComputer) => {
      const titles = steps.list(guide).map(({ title }) => title);
      return new Set(titles).size < titles.length;
    };

    let theirs = await send(a.library, guide, colleague);
    for (let round = 0; round < 8; round += 1) {
      work('a', a);
      work('b', b);
      hide(colleague, theirs);
      if (isTwice(a) || isTwice(b)) return;
      check();
      if (pick([true, false])) {
        log.push('take back');
        await send(colleague, theirs, a.library);
        if (pick([true, false])) theirs = await send(a.library, guide, colleague);
      }
      await sync();
      if (isTwice(a) || isTwice(b)) return;
      check();
    }
  },
);
