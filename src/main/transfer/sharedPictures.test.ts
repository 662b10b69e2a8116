import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { isBlur } from '@shared/annotations';
import { TURNS, type Turn, turnStep } from '@shared/annotations/imageTransform';
import type { Step } from '@shared/records';
import { rectContains } from '@shared/rects';
import sharp, { type Sharp } from 'sharp';
import { expect, test } from 'vitest';
import { storeImage } from '../library/images';
import { TestTransfer } from './testTransfer';

const SIZE = { width: 80, height: 40 };
const CELL = 20;

/** Each cell of the picture has a brightness of its own, by which it is found wherever the picture is turned. */
const CELLS = Array.from({ length: 8 }, (_, place) => 10 + place * 10);

const PIXELS = Buffer.from(
  Array.from({ length: SIZE.width * SIZE.height }, (_, at) => {
    const column = Math.floor((at % SIZE.width) / CELL);
    return CELLS[column + 4 * Math.floor(at / SIZE.width / CELL)]!;
  }),
);

/** The cells that the picture shows, and where. Blurs and crops of the step are not taken into account. */
async function cellsOf({ files }: TestTransfer, { guideId, imagePath }: Step) {
  const picture = sharp(readFileSync(files.pathFor(guideId, imagePath!))).extractChannel(0);
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
  const middles = CELLS.map((_, place) => {
    const columns = info.width / CELL;
    return { x: ((place % columns) + 0.5) * CELL, y: (Math.floor(place / columns) + 0.5) * CELL };
  });
  const shown = middles.map((at) => [data[at.y * info.width + at.x]!, at] as const);
  return shown.filter(([cell]) => CELLS.includes(cell));
}

const TURNED: Record<Turn, (picture: Sharp) => Sharp> = {
  'rotate-right': (picture) => picture.rotate(90),
  'rotate-left': (picture) => picture.rotate(270),
  'flip-horizontal': (picture) => picture.flop(),
  'flip-vertical': (picture) => picture.flip(),
};

const blursOf = ({ annotations }: Step) => annotations.filter(isBlur);

/** More of them, or others, can be tried with these variables. */
const { SEEDS = 5, SEED = 1 } = process.env;

test.each(Array.from({ length: Number(SEEDS) }, (_, place) => Number(SEED) + place))(
  'what is hidden here stays so while a guide goes to a colleague and back (seed %i)',
  async (seed) => {
    let random = seed * 7919;
    function pick<T>(choices: readonly T[]): T {
      random = (random * 48_271) % 2_147_483_647;
      return choices[random % choices.length]!;
    }
    const [mine, colleague] = [new TestTransfer(), new TestTransfer()];
    const guideId = mine.guides.create({ title: 'Guide' }).id;
    const png = await sharp(PIXELS, { raw: { ...SIZE, channels: 1 } })
      .png()
      .toBuffer();
    for (const title of ['one', 'two'])
      mine.steps.create(guideId, { title, imagePath: storeImage(mine.files, guideId, png) });
    const log: string[] = [];
    /** By the titles of the steps. */
    const hidden = new Map<string, Set<number>>();
    /** When the picture was last shown. */
    const hiddenOn = new Map<string, Set<number>>();
    /** The titles of the steps whose blurs the colleague removed. */
    const uncoveredThere = new Set<string>();

    async function check(): Promise<void> {
      for (const step of mine.steps.list(guideId)) {
        const secrets = new Set(hidden.get(step.title));
        for (const [cell, at] of await cellsOf(mine, step)) {
          const isCovered = blursOf(step).some((blur) => rectContains(blur, at));
          if (isCovered) secrets.add(cell);
          expect(
            secrets.has(cell) && !isCovered,
            `seed ${seed}: ${cell} in ${step.title} after ${log.join(' | ')}`,
          ).toBe(false);
        }
        hidden.set(step.title, secrets);
        hiddenOn.set(step.imagePath!, secrets);
      }
    }

    type Edit = (side: TestTransfer, step: Step) => unknown;
    const edits: Record<string, Edit> = {
      hide({ steps }, { id, annotations, crop }) {
        const [x, y] = [pick([0, 20]), pick([0, 20])];
        const blur = { kind: 'blur', id: randomUUID(), reason: 'manual', mode: 'solid' } as const;
        const area = { x, y, width: pick([20, 40]), height: 20 };
        steps.setImageEdits(id, { annotations: [...annotations, { ...blur, ...area }], crop });
      },
      uncover({ steps }, { id, title, crop }) {
        steps.setImageEdits(id, { annotations: [], crop });
        if (steps === mine.steps) hidden.delete(title);
        else uncoveredThere.add(title);
      },
      crop({ steps }, { id, annotations }) {
        steps.setImageEdits(id, { annotations, crop: pick([null, { x: 0, y: 0, width: 30, height: 30 }]) });
      },
      async turn({ steps, files }, step) {
        const { id, guideId, imagePath: picture } = step;
        const before = sharp(readFileSync(files.pathFor(guideId, picture!)));
        const { width, height } = await before.metadata();
        const turn = pick(TURNS);
        const image = await TURNED[turn](before).png().toBuffer();
        const size = { width, height };
        steps.refreshImage(id, storeImage(files, guideId, image), turnStep(turn, step, size), {
          picture: picture!,
          turn,
          size,
        });
      },
    };
    let theirs = '';
    async function send(from: TestTransfer, id: string, to: TestTransfer): Promise<string> {
      const [path] = (await from.api.share([id]))!;
      const { imported } = await to.api.import([to.pick(path!)], { folderId: null, conflict: 'replace' });
      return imported[0]!.guideId;
    }
    const actions: Record<string, () => unknown> = {
      async share() {
        theirs = await send(mine, guideId, colleague);
      },
      async 'take back'() {
        const before = new Set(mine.steps.list(guideId).map(({ imagePath }) => imagePath));
        await send(colleague, theirs, mine);
        // A picture from the colleague shows what they uncovered on it.
        for (const { title, imagePath } of mine.steps.list(guideId))
          if (uncoveredThere.has(title) && !before.has(imagePath)) hidden.delete(title);
      },
      'restore a version'() {
        const versions = mine.versions.list(guideId);
        if (versions.length > 0) mine.versions.restore(pick(versions).id);
        // What was hidden after a turn is not hidden on the picture before it.
        for (const { title, imagePath } of mine.steps.list(guideId))
          hidden.set(title, hiddenOn.get(imagePath!) ?? new Set());
      },
    };
    for (const [name, edit] of Object.entries(edits)) {
      actions[`${name} here`] = () => edit(mine, pick(mine.steps.list(guideId)));
      actions[`${name} there`] = () => edit(colleague, pick(colleague.steps.list(theirs)));
    }
    await actions.share!();
    for (let round = 0; round < 25; round++) {
      const name = pick(Object.keys(actions));
      log.push(name);
      await actions[name]!();
      await check();
    }
  },
);
