import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { flatten, type TreeItem } from '@shared/steptree';
import { expect, test } from 'vitest';
import { picker, seeds } from '../../../test/support/cloudService/unsteady';
import { GuideRepo } from '../db/guides';
import { testFolder } from '../db/testLibrary';
import { TestGuide, testGuide } from '../db/testSteps';
import { GuideFiles } from './files';
import { SharedSteps } from './sharedSteps';

/** Each step with the one that it is nested under, in outline order. */
const placesIn = (items: readonly TreeItem[], among: ReadonlySet<string>) =>
  flatten(items).flatMap(({ id, parentId }) => (among.has(id) ? `${id} in ${parentId}` : []));

test.each([1, 2, 3])(
  'a set that changes moves nothing in its guides but what moved in it (seed %i)',
  (seed) => {
    const pick = picker(seed);
    const guide = testGuide('A B(C) D');
    const { steps } = guide;
    const guides = new GuideRepo(guide.db);
    const shared = new SharedSteps(guide.db, guides, steps, new GuideFiles(testFolder()));
    const sets = ['P Q(R) S', 'X Y'].map((outline) => new TestGuide(guide.db, outline).id);
    for (const id of sets) {
      guides.update(id, { settings: { reusable: true } });
      shared.insert(id, guide.id, guide.find('B'));
    }
    /** Sets whose order changed since their copy was there last. */
    const moved = new Set<string>();
    const linkOf = (id: string) => steps.require(id).settings.sharedFrom;

    for (let round = 0; round < 150; round++) {
      const set = pick(sets);
      const inSet = steps.list(set).map(({ id }) => id);
      const here = steps.list(guide.id).map(({ id }) => id);
      const [step, other] = [pick(here), pick(here)];
      const move = pick(['up', 'down', 'indent', 'outdent'] as const);
      pick([
        () => steps.create(guide.id, { title: 'Own', after: step }),
        () => steps.rearrange([step], move),
        () => steps.rearrange([step, other], move),
        () => here.length > 8 && steps.trash([step]),
        () => steps.restore(steps.listTrash(guide.id).flatMap(({ id }) => (linkOf(id) ? [] : id))),
      ])();
      const isMoved = pick([true, false, false, false]);
      if (isMoved && inSet[0] && steps.rearrange([pick(inSet)], move)) moved.add(set);
      else
        pick([
          () => steps.create(set, { title: 'New', after: inSet[0] ? pick(inSet) : null }),
          () => inSet[0] && steps.update(pick(inSet), { title: `Title ${round}` }),
          () => inSet[0] && steps.trash([pick(inSet)]),
          () => steps.trash(inSet),
          () => steps.restore(steps.listTrash(set).map(({ id }) => id)),
        ])();

      const before = steps.treeItems(guide.id);
      const own = before.filter(({ id }) => !linkOf(id));
      shared.sync();
      const after = steps.treeItems(guide.id);
      expect(flatten(after)).toHaveLength(after.length);
      expect(own.filter(({ id }) => steps.require(id).deletedAt)).toEqual([]);
      const left = new Set(after.map(({ id }) => id));
      const lasting = new Set(before.flatMap(({ id }) => (left.has(id) ? id : [])));
      if (moved.size === 0 && lasting.size === before.length)
        expect(placesIn(after, lasting), `round ${round}`).toEqual(placesIn(before, lasting));
      for (const { id } of after) moved.delete(linkOf(id)?.guideId ?? '');
    }
  },
);

test.each(seeds(3))('a copy that follows its set is as a new one (seed %i)', (seed) => {
  const pick = picker(seed);
  const { db, id: set, steps } = testGuide('A B(C D) E F');
  const guides = new GuideRepo(db);
  const files = new GuideFiles(testFolder());
  const shared = new SharedSteps(db, guides, steps, files);
  guides.update(set, { settings: { reusable: true } });
  const picture = '00000000-0000-4000-8000-000000000001.png';
  writeFileSync(join(files.ensureDir(set), picture), '');
  const copyOf = () => {
    const { id } = guides.create();
    shared.insert(set, id, null);
    return id;
  };
  const contentOf = (guide: string) => {
    const all = steps.list(guide);
    const text = JSON.stringify(
      all.map(({ settings, createdAt, updatedAt, guideId, ...step }) => ({
        ...step,
        settings: { ...settings, sharedFrom: settings.sharedFrom?.original },
      })),
    );
    return JSON.parse(all.reduce((text, { id }, place) => text.replaceAll(id, `step ${place}`), text));
  };

  const guide = copyOf();
  for (let round = 0; round < 60; round++) {
    const live = steps.list(set);
    const [step, other] = [pick(live), pick(live)];
    const blur = {
      kind: 'blur',
      id: `${round}`,
      x: round,
      y: 0,
      width: 9,
      height: 9,
      reason: 'manual',
    } as const;
    pick([
      () => steps.update(step.id, { title: `${round}`, status: pick(['todo', 'done']) }),
      () => steps.update(step.id, { description: `<a href="step:${other.id}">step 1</a>` }),
      () => step.imagePath || steps.setImage(step.id, picture),
      () => step.imagePath && steps.setImageEdits(step.id, { crop: null, annotations: [blur] }),
      () => steps.rearrange([step.id], pick(['up', 'down', 'indent', 'outdent'])),
      () => steps.create(set, { title: 'New', after: step.id }),
      () => live.length > 6 && steps.trash([step.id]),
      () => steps.restore(steps.listTrash(set).map(({ id }) => id)),
    ])();
    shared.sync();
    const anew = copyOf();
    expect(contentOf(guide), `round ${round}`).toEqual(contentOf(anew));
    guides.delete([anew]);
  }
});
