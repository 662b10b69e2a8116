import { flatten, type TreeItem } from '@shared/steptree';
import { expect, test } from 'vitest';
import { picker } from '../../../test/support/cloudService/unsteady';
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
