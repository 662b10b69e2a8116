import { readFileSync } from 'node:fs';
import type { Annotation } from '@shared/annotations';
import type { OcrWord } from '@shared/capture';
import type { Point, Rect } from '@shared/geometry';
import { centerOf, rectContains } from '@shared/rects';
import type { GuidePackage } from '@shared/transfer/package/guidePackage';
import { strFromU8, unzipSync } from 'fflate';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { storeImage } from '../library/images';
import { TestTransfer } from './testTransfer';

const SIZE = { width: 480, height: 320 };
const PICTURE = { x: 0, y: 0, ...SIZE };
const ROWS = [20, 80, 140, 200, 260];
const COLUMNS = [20, 180, 340];
const STEPS = 8;

/** So near to the edge of what is hidden, either may be right. */
const MARGIN = 6;

type Sight = 'seen' | 'hidden' | 'edge';

/** How a reader sees what lies around a point. */
function sightsOf(isSeen: (point: Point) => boolean): (point: Point) => Sight {
  const seen = Array.from({ length: SIZE.width * SIZE.height }, (_, at) =>
    isSeen({ x: (at % SIZE.width) + 0.5, y: Math.floor(at / SIZE.width) + 0.5 }),
  );
  return ({ x, y }) => {
    const first = seen[Math.round(y) * SIZE.width + Math.round(x)]!;
    for (let row = Math.round(y) - MARGIN; row <= y + MARGIN; row++) {
      const start = row * SIZE.width + Math.round(x);
      if (seen.slice(start - MARGIN, start + MARGIN + 1).includes(!first)) return 'edge';
    }
    return first ? 'seen' : 'hidden';
  };
}

/** More of them, or others, can be tried with these variables. */
const { SEEDS = 4, SEED = 1 } = process.env;

test.each(Array.from({ length: Number(SEEDS) }, (_, place) => Number(SEED) + place))(
  'what a reader cannot see leaves the library neither as picture nor as text (seed %i)',
  async (seed) => {
    let random = seed * 7919;
    function upTo(most: number): number {
      random = (random * 48_271) % 2_147_483_647;
      return random % (most + 1);
    }
    const maybe = <T>(make: () => T): T[] => (upTo(1) ? [make()] : []);
    function area(width: number, height: number): Rect {
      return { x: upTo(SIZE.width - width), y: upTo(SIZE.height - height), width, height };
    }
    function word(x: number, y: number): OcrWord {
      const text = Array.from({ length: 4 + upTo(4) }, () => String.fromCharCode(97 + upTo(25))).join('');
      const letters = [x];
      for (const _ of text) letters.push(letters.at(-1)! + 7 + upTo(8));
      return { text, x, y, width: letters.pop()! - x, height: 16, letters };
    }

    const mine = new TestTransfer();
    const guideId = mine.guides.create({ title: 'Guide' }).id;
    const made: { words: OcrWord[]; pixels: Buffer; sightAt: (point: Point) => Sight }[] = [];
    for (let step = 0; step < STEPS; step++) {
      const lines = ROWS.map((y) => COLUMNS.map((x) => word(x, y)));
      const words = lines.flat();
      const pixels = Buffer.from(Array.from({ length: SIZE.width * SIZE.height }, () => upTo(1) * 255));
      const blurs = [...maybe(() => area(90, 50)), ...maybe(() => area(30, 200))];
      const [crop = null] = maybe(() => area(200 + upTo(100), 100 + upTo(100)));
      const lenses = maybe(() => ({ source: area(40 + upTo(200), 20 + upTo(60)), ...area(150, 80) }));
      const isMagnified = (point: Point) =>
        lenses.some(({ source, ...lens }) => {
          const middle = centerOf(source);
          const [x, y] = [(point.x - middle.x) / source.width, (point.y - middle.y) / source.height];
          const shownAt = { x: centerOf(lens).x + x * lens.width, y: centerOf(lens).y + y * lens.height };
          return Math.hypot(x, y) < 0.5 && rectContains(crop ?? PICTURE, shownAt);
        });
      const sightAt = sightsOf(
        (point) =>
          !blurs.some((blur) => rectContains(blur, point)) &&
          (rectContains(crop ?? PICTURE, point) || isMagnified(point)),
      );

      const [control, titled, addressed] = [words[upTo(14)]!, words[upTo(14)]!, words[upTo(14)]!];
      const { text, letters, ...bounds } = control;
      const png = await sharp(pixels, { raw: { ...SIZE, channels: 1 } })
        .png()
        .toBuffer();
      const { id } = mine.steps.create(guideId, {
        imagePath: storeImage(mine.files, guideId, png),
        capture: {
          window: titled.text,
          url: `https://www.${addressed.text}/`,
          element: { name: text, controlType: 'ListItem', bounds },
          typed: { text, secret: false },
        },
      });
      const annotations: Annotation[] = [
        ...blurs.map((blur, at) => {
          return { kind: 'blur', id: `b${at}`, reason: 'manual', mode: 'solid', ...blur } as const;
        }),
        ...lenses.map((lens) => ({ kind: 'magnify', id: 'm', border: '#000', ...lens }) as const),
      ];
      const ocrWords = lines.map((line) => ({ text: line.map(({ text }) => text).join(' '), words: line }));
      mine.steps.write(id, { annotations, crop, ocrWords });
      made.push({ words, pixels, sightAt });
    }

    const [path] = (await mine.api.share([guideId]))!;
    const entries = unzipSync(readFileSync(path!));
    const { steps } = JSON.parse(strFromU8(entries['guide.json']!)) as GuidePackage;
    for (const [place, { words, pixels, sightAt }] of made.entries()) {
      const step = steps[place]!;
      const said = `seed ${seed}, step ${place}`;
      const shown = await sharp(entries[`images/${step.imagePath}`]!).extractChannel(0).raw().toBuffer();
      const wrong: Point[] = [];
      for (let y = MARGIN; y < SIZE.height - MARGIN; y += 3)
        for (let x = MARGIN; x < SIZE.width - MARGIN; x += 3) {
          const at = y * SIZE.width + x;
          if (sightAt({ x, y }) === (shown[at] === pixels[at] ? 'hidden' : 'seen')) wrong.push({ x, y });
        }
      expect(wrong, said).toEqual([]);

      const told = JSON.stringify(step);
      const noted = mine.steps.list(guideId)[place]!.capture!;
      const read = step.ocrWords!.flatMap((line) => line.words);
      for (const [at, word] of words.entries()) {
        const { text, x, y, width, height, letters } = word;
        const edges = [...letters!, x + width];
        const sights = letters!.map((start, letter) =>
          sightAt({ x: (start + edges[letter + 1]!) / 2, y: y + height / 2 }),
        );
        if (sights.includes('hidden')) expect(told, said).not.toContain(text);
        if (sights.every((sight) => sight === 'hidden')) {
          // The widths of letters tell which they are.
          const starts = read[at]!.letters!;
          const widths = starts.slice(1).map((start, letter) => (start - starts[letter]!).toFixed(3));
          expect(new Set(widths).size, said).toBe(1);
        }
        if (!sights.every((sight) => sight === 'seen')) continue;
        expect(read[at], said).toEqual(word);
        for (const part of ['element', 'typed'] as const)
          if (JSON.stringify(noted[part]).includes(text))
            expect(step.capture![part], said).toEqual(noted[part]);
      }
    }

    const state = () =>
      mine.steps.list(guideId).map(({ id, imagePath, capture, ocrText, crop, annotations }) => {
        return { imagePath, capture, ocrText, crop, annotations, words: mine.steps.ocrWords(id) };
      });
    const [before, pictures] = [state(), mine.picturesOf(guideId)];
    const colleague = new TestTransfer();
    const options = { folderId: null, conflict: 'replace' } as const;
    const { imported } = await colleague.api.import([colleague.pick(path!)], options);
    const [back] = (await colleague.api.share([imported[0]!.guideId]))!;
    await mine.api.import([mine.pick(back!)], options);
    expect(state()).toEqual(before);
    expect(mine.picturesOf(guideId)).toEqual(pictures);
  },
);
