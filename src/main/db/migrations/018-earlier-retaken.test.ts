import type { Annotation } from '@shared/annotations';
import type { StepState } from '@shared/records';
import { expect, it } from 'vitest';
import { picker } from '../../../../test/support/cloudService/unsteady';
import type { Db } from '../database';
import { GuideRepo } from '../guides';
import { onStep } from '../hidden';
import { StepRepo } from '../steps';
import { testLibrary } from '../testLibrary';
import { VersionRepo } from '../versions';
import { earlierRetaken } from './018-earlier-retaken';

const LABEL = 'Before refreshing screenshots';
const blur = (id: string): Annotation => ({
  kind: 'blur',
  id,
  x: 1,
  y: 1,
  width: 9,
  height: 9,
  reason: 'manual',
});
const edits = { annotations: [], crop: null, click: null, capture: null };

/** As an earlier version left it, and then updated. */
function updateAgain(db: Db): void {
  db.exec(`UPDATE hidden SET retaken = NULL; ${earlierRetaken.up}`);
}

it('tells from versions what retaken screenshots came from, and what was hidden there by then', () => {
  const { db } = testLibrary();
  const [guides, steps] = [new GuideRepo(db), new StepRepo(db)];
  const versions = new VersionRepo(db, guides, steps);
  const guideId = guides.create().id;
  const { id } = steps.create(guideId, { imagePath: '1.png', annotations: [blur('first')] });
  for (const [picture, next] of [
    ['2.png', 'second'],
    ['3.png', 'third'],
  ] as const) {
    versions.create(guideId, LABEL);
    steps.refreshImage(id, picture, { ...edits, annotations: [blur(next)] });
  }
  const damaged = db.prepare("INSERT INTO guide_versions VALUES (?, ?, ?, 0, 0, ?, '')");
  for (const data of [
    '{"steps"',
    '[]',
    '{"steps": [5, "a", null, {"annotations": ["b"]}, {"annotations": "c"}]}',
  ])
    damaged.run(data, guideId, LABEL, data);
  updateAgain(db);
  const retaken = onStep(db, id).map((on) => on.retaken);
  const known = [
    { id: 'first', on: '1.png' },
    { id: 'second', on: '2.png' },
  ];
  expect(retaken).toMatchObject([
    null,
    { picture: '1.png', known: known.slice(0, 1) },
    { picture: '2.png', known },
  ]);
});

/** More of them, or others, can be tried with these variables. */
const { SEEDS = 8, SEED = 1 } = process.env;

it('takes no other picture for a retaken one, whatever else happened to the steps', () => {
  let [kept, found] = [0, 0];
  for (let seed = Number(SEED); seed < Number(SEED) + Number(SEEDS); seed++) {
    const pick = picker(seed);
    const { db } = testLibrary();
    const [guides, steps] = [new GuideRepo(db), new StepRepo(db)];
    const versions = new VersionRepo(db, guides, steps);
    const guideId = guides.create().id;
    /** The pictures, with the first one that shows the same. */
    const sources = new Map<string, string>();
    function picture(earlier?: string): string {
      const name = `${sources.size}.png`;
      sources.set(name, sources.get(earlier ?? '') ?? name);
      return name;
    }
    for (const _ of [1, 2]) steps.create(guideId, { imagePath: picture() });
    steps.create(guideId, {});
    const log: string[] = [];
    const undoable: StepState[][] = [];
    for (let round = 0; round < 25; round++) {
      const live = steps.list(guideId);
      const some = pick(live);
      if (!some) break;
      const gone = pick(steps.listTrash(guideId));
      const version = pick(versions.list(guideId));
      const actions: Record<string, () => unknown> = {
        refresh() {
          versions.create(guideId, LABEL);
          for (const { id, imagePath } of live)
            if (imagePath && pick([true, false])) steps.refreshImage(id, picture(imagePath), edits);
        },
        turn() {
          if (!some.imagePath) return;
          const turned = {
            picture: some.imagePath,
            turn: 'flip-vertical',
            size: { width: 9, height: 9 },
          } as const;
          steps.refreshImage(some.id, picture(some.imagePath), edits, turned);
        },
        replace: () => steps.setImage(some.id, picture()),
        remove: () => steps.removeImage(some.id),
        'restore the original': () => some.originalImagePath && steps.restoreOriginalImage(some.id),
        undo() {
          const earlier = undoable.pop();
          if (earlier) steps.applySnapshot(guideId, earlier);
        },
        duplicate: () => steps.duplicate([some.id]),
        trash: () => live.length > 2 && steps.trash([some.id]),
        'take out of the trash': () => gone && steps.restore([gone.id]),
        version: () => versions.create(guideId),
        'restore a version': () => version && versions.restore(version.id),
      };
      const name = pick([...Object.keys(actions), 'refresh'])!;
      log.push(name);
      if (name !== 'undo') undoable.push(steps.snapshot(guideId));
      actions[name]!();
    }
    const links = db
      .prepare("SELECT picture, retaken ->> '$.picture' FROM hidden WHERE retaken IS NOT NULL")
      .raw();
    kept += links.all().length;
    updateAgain(db);
    const told = links.all() as [string, string][];
    const wrong = told.filter(([later, earlier]) => sources.get(later) !== sources.get(earlier));
    expect(wrong, `seed ${seed}: ${log.join(' | ')}`).toEqual([]);
    found += told.length;
  }
  expect(found).toBeGreaterThan(kept / 2);
});
