import { expect, test } from 'vitest';
import { GuideRepo } from './guides';
import { hiddenIn, hiddenOn, mergeHidden } from './hidden';
import { StepRepo } from './steps';
import { testLibrary } from './testLibrary';

const blur = { kind: 'blur', id: 'a', x: 1, y: 1, width: 9, height: 9, reason: 'manual' } as const;

test('what a version brought back in an earlier release stays hidden when an older copy comes in', () => {
  const { db } = testLibrary();
  const steps = new StepRepo(db);
  const guideId = new GuideRepo(db).create().id;
  const { id: stepId } = steps.create(guideId, { imagePath: '1.png', annotations: [blur] });
  // It left the blur in both lists, and kept in further rows which guide a copied step came from.
  db.exec(`UPDATE hidden SET uncovered = blurs, in_set = '[]';
           INSERT INTO hidden (step_id, picture, guide_id, copy_of) VALUES ('${stepId}', 'a-guide', '${guideId}', 'b')`);
  const place = { stepId, guideId, picture: '1.png', turned: null };
  expect(hiddenIn(db, guideId)).toMatchObject([{ ...place, blurs: [blur], uncovered: [] }]);
  mergeHidden(db, { ...place, blurs: [], uncovered: [{ ...blur, changes: 1 }] });
  steps.showBlurs(stepId);
  expect(steps.require(stepId).annotations).toEqual([blur]);
  steps.setAnnotations(stepId, []);
  mergeHidden(db, { ...place, blurs: [blur], uncovered: [] });
  expect(hiddenOn(db, stepId, '1.png')).toMatchObject({ blurs: [], uncovered: [{ id: 'a' }] });
});

test('what is hidden on a picture is hidden on those that were turned from it, also later', () => {
  const { db } = testLibrary();
  const steps = new StepRepo(db);
  const guideId = new GuideRepo(db).create().id;
  const { id } = steps.create(guideId, { imagePath: '1.png', annotations: [blur] });
  const size = { width: 100, height: 60 };
  const edits = { annotations: [], crop: null, click: null, capture: null };
  steps.refreshImage(id, '2.png', edits, { picture: '1.png', turn: 'flip-horizontal', size });
  expect(steps.require(id).annotations).toEqual([{ ...blur, x: 90 }]);
  const on = hiddenOn(db, id, '1.png')!;
  mergeHidden(db, { ...on, blurs: [...on.blurs, { ...blur, id: 'b', x: 30 }] });
  steps.showBlurs(id);
  expect(steps.require(id).annotations).toMatchObject([{ x: 90 }, { id: 'b', x: 61 }]);
});
