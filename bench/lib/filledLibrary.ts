import { randomUUID } from 'node:crypto';
import type { OcrLine } from '@shared/capture';
import { defaultGuideSettings, defaultStepSettings } from '@shared/defaults';
import { type Db, nowIso, transaction } from '../../src/main/db/database';
import { toColumns } from '../../src/main/db/stepColumns';

const GUIDES = 2_000;
const STEPS = 60_000;
const STEPS_OF_LARGEST = 300;
const WORDS_ON_SCREEN = 80;

export interface FilledLibrary {
  largestGuide: string;
  /** A common word and two that are less so. */
  words: [string, string, string];
}

/** Fills a library as years of work would: every step with a screenshot, its text and its marks. */
export function fillLibrary(db: Db): FilledLibrary {
  const guides = Array.from({ length: GUIDES }, () => randomUUID());
  const addGuide = db.prepare(
    `INSERT INTO guides (id, title, description, settings, tags, created_at, updated_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  );
  transaction(db, () => {
    for (const id of guides) {
      const time = nowIso();
      const tags = JSON.stringify([someWord(), someWord()]);
      const settings = JSON.stringify(defaultGuideSettings);
      addGuide.run(id, sentence(4), `<p>${sentence(25)}</p>`, settings, tags, time, time);
    }
  });

  const [largestGuide, ...others] = guides as [string, ...string[]];
  transaction(db, () => {
    for (let step = 0; step < STEPS; step += 1) {
      if (step < STEPS_OF_LARGEST) addStep(db, largestGuide, step);
      else addStep(db, others[step % others.length]!, step);
    }
  });
  return { largestGuide, words: [VOCABULARY[3]!, VOCABULARY[30]!, VOCABULARY[60]!] };
}

let insert: ReturnType<Db['prepare']> | undefined;

function addStep(db: Db, guideId: string, orderIndex: number): void {
  const time = nowIso();
  const lines = screenText();
  const row = {
    id: randomUUID(),
    guide_id: guideId,
    created_at: time,
    updated_at: time,
    ...toColumns({
      orderIndex,
      title: `Click ${sentence(3)}`,
      description: orderIndex % 3 ? '' : `<p>${sentence(12)} <strong>${someWord()}</strong></p>`,
      imagePath: `${randomUUID()}.png`,
      click: { x: 512, y: 384 },
      annotations: [],
      settings: defaultStepSettings,
      capture: { app: 'Accounts', window: sentence(3), element: { name: someWord(), controlType: 'Button' } },
      ocrText: lines.map((line) => line.text).join('\n'),
      ocrWords: lines,
    }),
  };
  const columns = Object.keys(row);
  insert ??= db.prepare(
    `INSERT INTO steps (${columns.join(', ')}) VALUES (${columns.map((name) => `@${name}`).join(', ')})`,
  );
  insert.run(row);
}

function screenText(): OcrLine[] {
  return Array.from({ length: WORDS_ON_SCREEN / 8 }, (_, line) => {
    const words = Array.from({ length: 8 }, (_, place) => ({
      text: someWord(),
      x: 20 + place * 90,
      y: 30 + line * 24,
      width: 80,
      height: 18,
    }));
    return { text: words.map((word) => word.text).join(' '), words };
  });
}

/** The same numbers in every run. */
let seed = 1;
function random(): number {
  seed = (seed * 48_271) % 2_147_483_647;
  return seed / 2_147_483_647;
}

const SYLLABLES = 'ba ce di fo gu ha ki lo mi na pe qui ro su ta ve wi xo ya ze'.split(' ');
const VOCABULARY = Array.from({ length: 5_000 }, () =>
  Array.from({ length: 2 + Math.floor(random() * 3) }, () => SYLLABLES[Math.floor(random() * 20)]).join(''),
);

/** As in a language, a few words are common and most are rare. */
function someWord(): string {
  return VOCABULARY[Math.floor(VOCABULARY.length * random() ** 3)]!;
}

function sentence(length: number): string {
  return Array.from({ length }, someWord).join(' ');
}
