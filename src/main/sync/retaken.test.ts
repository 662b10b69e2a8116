import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Annotation, type BlurMark, isBlur } from '@shared/annotations';
import type { ConflictChoice } from '@shared/cloud/sync';
import type { Step } from '@shared/records';
import { expect, it } from 'vitest';
import { testCloudService } from '../../../test/support/cloudService/testCloud';
import { TestComputer } from '../../../test/support/cloudService/testComputer';
import { withScans } from '../../../test/support/cloudService/testScans';
import { hiddenOn, keepOn } from '../db/hidden';
import { lateOn } from '../db/retaken';
import type { StepRepo } from '../db/steps';
import type { Recognition } from '../scan';
import { line, picture } from '../service/testService';

/** What each picture shows, from its left edge and with ten pixels a letter. */
const TEXTS: Record<string, string[]> = {
  'old.png': ['Member', 'Clara Dietz', 'Archive'],
  'new.png': ['Notice', 'Member', 'Clara Dietz', 'Archive'],
  'other.png': ['Notice', 'Rules', 'Member', 'Clara Dietz'],
};
const drawn = { kind: 'blur', id: 'drawn', x: 0, y: 98, width: 112, height: 24, reason: 'manual' } as const;

const read = (name: string): Recognition => ({
  width: 400,
  height: 500,
  // Sets have the old one under another name.
  lines: (TEXTS[name] ?? TEXTS['old.png']!).map((text, at) => line(text, 100 * at)),
});

function addPicture({ library }: TestComputer, guideId: string, name: string): void {
  const bytes = picture(Object.keys(TEXTS).indexOf(name));
  writeFileSync(join(library.files.ensureDir(guideId), name), bytes);
}

/** Two computers with a guide whose step shows a screenshot. */
async function synced(annotations: BlurMark[] = []) {
  const service = await testCloudService();
  const [a, b] = [new TestComputer(service), new TestComputer(service)];
  for (const computer of [a, b]) withScans(computer, read);
  const { id: guideId } = a.guides.create({ title: 'Members' });
  for (const name of Object.keys(TEXTS)) addPicture(a, guideId, name);
  const { id } = a.steps.create(guideId, { imagePath: 'old.png', annotations });
  await a.sync.keep([guideId]);
  await b.downloadAll();
  return { a, b, guideId, id };
}

const rowsOf = (annotations: Annotation[]) =>
  annotations.filter(isBlur).map(({ y }) => Math.round(y / 100) * 100);

const unedited = { annotations: [], crop: null, click: null, capture: null };

/** What happens to the step's screenshot on the first computer. */
const CHANGES: Record<string, (steps: StepRepo, id: string) => unknown> = {
  retaken: (steps, id) => steps.refreshImage(id, 'new.png', unedited),
  'retaken on both': (steps, id) => steps.refreshImage(id, 'new.png', unedited),
  replaced: (steps, id) => steps.setImage(id, 'new.png'),
  turned(steps, id) {
    const turned = { picture: 'old.png', turn: 'flip-vertical', size: { width: 400, height: 500 } } as const;
    steps.refreshImage(id, 'new.png', unedited, turned);
  },
  'retaken and uncovered'(steps, id) {
    steps.refreshImage(id, 'new.png', { ...unedited, annotations: [{ ...drawn, id: 'title', y: 98 }] });
    steps.setImageEdits(id, { annotations: [], crop: null });
  },
};

it.each([
  ['retaken', 'mine', [200]],
  ['retaken', 'both', [200]],
  ['retaken', 'cloud', [200]],
  ['retaken', 'both, where it was hidden', [200]],
  ['retaken and uncovered', 'mine', [200]],
  ['retaken and uncovered', 'cloud', [200]],
  ['retaken on both', 'mine', [200]],
  ['retaken on both', 'cloud', [200]],
  ['turned', 'mine', [400]],
  ['turned', 'cloud', [400]],
  ['replaced', 'mine', []],
])(
  'a screenshot was %s while its text was hidden elsewhere: settled with %s',
  async (change, how, hidden) => {
    const title = { ...drawn, id: 'title', y: -2 };
    const { a, b, guideId, id } = await synced(change.includes('uncovered') ? [title] : []);

    CHANGES[change]!(a.steps, id);
    b.steps.setImageEdits(id, { annotations: [...b.steps.require(id).annotations, drawn], crop: null });
    if (change.includes('both')) {
      addPicture(b, guideId, 'other.png');
      b.steps.refreshImage(id, 'other.png', { ...unedited, annotations: [{ ...drawn, y: 298 }] });
    }
    const [choice, onB = how === 'cloud'] = how.split(', ') as [ConflictChoice, string?];
    const [first, last] = onB ? [a, b] : [b, a];
    await first.sync.run();
    expect(await last.sync.run()).toMatchObject({ conflicts: 1 });
    await last.sync.resolve(guideId, choice);
    await last.scanned();
    await last.sync.run();
    await first.sync.run();

    const shown = [a, b].flatMap(({ guides, steps }) =>
      guides
        .list()
        .flatMap((guide) => steps.list(guide.id).filter(({ imagePath }) => imagePath === 'new.png')),
    );
    const rows = shown.map(({ annotations }) => rowsOf(annotations));
    expect(rows.length).toBeGreaterThan(0);
    expect(rows).toEqual(rows.map(() => hidden));
  },
);

it('what is found in a retaken screenshot of a set is hidden in the linked steps too', async () => {
  const { a, b, guideId, id } = await synced();
  // Others get a name of their own in each guide.
  const name = '00000000-0000-4000-8000-000000000001.png';
  TEXTS[name] = TEXTS['new.png']!;
  const { id: set } = a.shared.create(guideId, [id], 'Set');
  const { id: user } = a.guides.create({ title: 'User' });
  a.shared.insert(set, user, null);
  await a.sync.keep([set]);
  await b.downloadAll();
  const [inSet] = a.steps.list(set);
  addPicture(a, set, name);
  a.steps.refreshImage(inSet!.id, name, unedited);
  a.shared.sync();
  b.steps.setImageEdits(b.steps.list(set)[0]!.id, { annotations: [drawn], crop: null });
  await b.sync.run();
  await a.sync.run();
  await a.sync.resolve(set, 'mine');
  await a.scanned();
  const shown = [set, user].map((guide) => rowsOf(a.steps.list(guide)[0]!.annotations));
  expect(shown).toEqual([[200], [200]]);
});

/** How the first computer comes to show another picture than the one it retook, and how that returns. */
const RETURNS: Record<string, (a: TestComputer, guideId: string, id: string) => () => void> = {
  replaced({ steps }, _, id) {
    steps.setImage(id, 'other.png');
    return () => steps.restoreOriginalImage(id);
  },
  'retaken again'({ steps, library }, guideId, id) {
    const version = library.versions.create(guideId);
    steps.refreshImage(id, 'other.png', unedited);
    return () => library.versions.restore(version.id);
  },
  deleted({ steps }, _, id) {
    steps.trash([id]);
    return () => steps.restore([id]);
  },
};

it.each(
  Object.keys(RETURNS).flatMap((change) => (['mine', 'cloud'] as const).map((how) => [change, how] as const)),
)(
  'a retaken screenshot that was %s returns with what was hidden elsewhere: settled with %s',
  async (change, how) => {
    const { a, b, guideId, id } = await synced();
    a.steps.refreshImage(id, 'new.png', unedited);
    const bringBack = RETURNS[change]!(a, guideId, id);
    b.steps.setImageEdits(id, { annotations: [drawn], crop: null });
    const [first, last] = how === 'cloud' ? [a, b] : [b, a];
    await first.sync.run();
    expect(await last.sync.run()).toMatchObject({ conflicts: 1 });
    await last.sync.resolve(guideId, how);
    for (const { sync, scanned } of [last, first, last]) {
      await scanned();
      await sync.run();
    }
    await a.scanned();
    bringBack();
    await a.sync.run();
    await b.sync.run();
    for (const { steps } of [a, b])
      expect(steps.list(guideId)).toMatchObject([{ imagePath: 'new.png', annotations: [{ y: 198 }] }]);
  },
);

/** The texts of a step's screenshot that no blur leaves in sight. */
const textsUnder = ({ imagePath, annotations }: Step) =>
  TEXTS[imagePath!]!.filter((_, row) =>
    annotations.filter(isBlur).some(({ y, height }) => y <= 100 * row && y + height >= 100 * row + 20),
  );

it.each([
  ['enlarged', { height: 124 }],
  ['moved', { y: 198 }],
  ['moved to where the new one shows the other text', { y: 198, height: 22 }],
])(
  'what a blur covers since it was %s on the earlier screenshot is hidden in the retaken one',
  async (_, place) => {
    const { a, b, guideId, id } = await synced([drawn]);
    const { versions } = a.library;
    const before = versions.create(guideId).id;
    a.steps.refreshImage(id, 'new.png', { ...unedited, annotations: [{ ...drawn, y: 198 }] });
    const after = versions.create(guideId).id;
    versions.restore(before);
    a.steps.setImageEdits(id, { annotations: [{ ...drawn, ...place }], crop: null });
    await a.scanned();
    versions.restore(after);
    for (const { sync, scanned } of [a, b, a]) {
      await sync.run();
      await scanned();
    }
    for (const { steps, library } of [a, b]) {
      expect(textsUnder(steps.require(id))).toEqual(['Clara Dietz', 'Archive']);
      expect(lateOn(library.db, id)).toEqual([]);
    }
    // Its earlier places need not be known for ever.
    const { db } = a.library;
    const earlier = hiddenOn(db, id, 'old.png')!;
    for (const y of [1, 2, 3]) {
      keepOn(db, { ...earlier, blurs: [{ ...drawn, y }] });
      await a.scanned();
      expect(lateOn(db, id)).toEqual([]);
    }
    const { known } = hiddenOn(db, id, 'new.png')!.retaken!;
    expect(known.filter((blur) => blur.id === drawn.id && blur.on === 'old.png')).toMatchObject([{ y: 3 }]);
  },
);

it('what was hidden only in a screenshot that lost to another one is hidden in that', async () => {
  const { a, b, guideId, id } = await synced();
  a.steps.refreshImage(id, 'new.png', unedited);
  addPicture(b, guideId, 'other.png');
  b.steps.refreshImage(id, 'other.png', unedited);
  b.steps.setImageEdits(id, { annotations: [{ ...drawn, y: 298 }], crop: null });
  await b.sync.run();
  await a.sync.run();
  await a.sync.resolve(guideId, 'mine');
  for (const { sync, scanned } of [b, b, a]) {
    await sync.run();
    await scanned();
  }
  for (const { steps } of [a, b]) expect(rowsOf(steps.require(id).annotations)).toEqual([200]);
});
