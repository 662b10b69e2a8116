import { type BlurMode, isBlur } from '@shared/annotations';
import { expect, it } from 'vitest';
import { undoesBlurs } from './stepSnapshots';
import { TestGuide, testGuide } from './testSteps';

it('takes back moves and trashing, and keeps what was typed unless texts are included', () => {
  const guide = testGuide('A B(C) D');
  const { steps } = guide;
  const [a] = guide.ids('A') as [string];
  const [plain, withText] = [steps.snapshot(guide.id), steps.snapshot(guide.id, { text: true })];
  expect(steps.snapshot(guide.id)).toEqual(plain);

  steps.move(guide.ids('B'), { kind: 'end' });
  steps.trash(guide.ids('D'));
  steps.update(a, { title: 'Z', status: 'done' });
  steps.applySnapshot(guide.id, plain);
  expect(guide.outline).toBe('Z B(C) D');
  expect(steps.require(a).status).toBe('none');
  steps.applySnapshot(guide.id, withText);
  expect(guide.outline).toBe('A B(C) D');
  expect(steps.snapshot(guide.id)).toEqual(plain);
});

it('trashes steps made since, skips purged ones and leaves other guides alone', () => {
  const guide = testGuide('A(D) B');
  const other = new TestGuide(guide.db, 'X');
  const { steps } = guide;
  const states = [...steps.snapshot(guide.id), ...steps.snapshot(other.id)];
  steps.create(guide.id, { title: 'C' });
  steps.move(guide.ids('D'), { kind: 'end' });
  steps.trash(guide.ids('A'));
  steps.purge(guide.ids('A'));
  steps.update(other.find('X'), { skipped: true });
  steps.applySnapshot(guide.id, states);
  expect(guide.outline).toBe('D B');
  expect(steps.listTrash(guide.id).map((step) => step.title)).toEqual(['C']);
  expect(steps.require(other.find('X')).skipped).toBe(true);
});

it.each(['pixelate', 'solid'] as const)('takes back and repeats a blur’s change to %s', (mode) => {
  const guide = testGuide('');
  const { steps } = guide;
  const other: BlurMode = mode === 'solid' ? 'pixelate' : 'solid';
  const blur = { kind: 'blur', id: 'b', x: 1, y: 1, width: 9, height: 9, reason: 'manual' } as const;
  const annotations = [{ ...blur, mode: other }];
  const { id } = steps.create(guide.id, { imagePath: 'a.png', annotations });
  const before = steps.snapshot(guide.id);
  steps.setImageEdits(id, { annotations: [{ ...blur, mode }], crop: null });
  const after = steps.snapshot(guide.id);
  for (const states of [before, after, before]) {
    steps.applySnapshot(guide.id, states, undoesBlurs(steps.require(id).annotations.filter(isBlur)));
    expect(steps.snapshot(guide.id)).toEqual(states);
  }
});

it('leaves a blur that was enlarged after the undone change drew it', () => {
  const guide = testGuide('');
  const { steps } = guide;
  const { id } = steps.create(guide.id, { imagePath: 'a.png' });
  const before = steps.snapshot(guide.id);
  const blur = { kind: 'blur', id: 'b', x: 1, y: 1, width: 9, height: 9, reason: 'manual' } as const;
  const annotations = [{ ...blur, width: 90 }];
  steps.setImageEdits(id, { annotations, crop: null });
  steps.applySnapshot(guide.id, before, undoesBlurs([blur]));
  expect(steps.require(id).annotations).toEqual(annotations);
});

it('leaves a blur that was drawn on a picture after the undone change replaced that', () => {
  const guide = testGuide('');
  const { steps } = guide;
  const { id } = steps.create(guide.id, { imagePath: 'a.png' });
  const before = steps.snapshot(guide.id);
  steps.setImage(id, 'b.png');
  steps.restoreOriginalImage(id);
  const blur = { kind: 'blur', id: 'b', x: 1, y: 1, width: 9, height: 9, reason: 'manual' } as const;
  steps.setImageEdits(id, { annotations: [blur], crop: null });
  steps.setImage(id, 'b.png');
  steps.applySnapshot(guide.id, before, undoesBlurs([]));
  expect(steps.require(id)).toMatchObject({ imagePath: 'a.png', annotations: [blur] });
});
