import type { Annotation } from '@shared/annotations';
import { defaultStepSettings } from '@shared/defaults';
import type { Callout } from '@shared/records';
import { describe, expect, it } from 'vitest';
import { TestGuide, testGuide } from './testSteps';

describe('creating and changing', () => {
  it('appends behind trashed steps, below a parent or right after a step', () => {
    const guide = testGuide('A B(C) D');
    const { steps } = guide;
    steps.trash(guide.ids('D'));
    const settings = { altText: 'A form' };
    const last = steps.create(guide.id, { title: 'E', parentId: guide.find('A'), settings });
    expect(last).toMatchObject({
      orderIndex: 4,
      status: 'none',
      skipped: false,
      imagePath: null,
      annotations: [],
    });
    expect(last.settings).toEqual({ ...defaultStepSettings, altText: 'A form' });
    steps.create(guide.id, { title: 'F', parentId: guide.find('A'), after: guide.find('C') });
    expect(guide.outline).toBe('A(E) B(C F)');
  });

  it('refuses what does not belong together and leaves no step behind', () => {
    const guide = testGuide('A B');
    const other = new TestGuide(guide.db, 'X');
    const { steps } = guide;
    steps.trash(guide.ids('B'));
    const parentId = other.find('X');
    expect(() => steps.create('gone', {})).toThrow('Guide not found: gone');
    expect(() => steps.create(guide.id, { parentId })).toThrow('Parent step must belong to the same guide');
    expect(() => steps.create(guide.id, { after: guide.find('B') })).toThrow(
      `Step not found: ${guide.find('B')}`,
    );
    expect(() => steps.create(guide.id, { after: parentId })).toThrow('Target step is in another guide');
    expect(steps.listAll(guide.id)).toHaveLength(2);
  });

  it('merges settings key by key and changes all of several steps or none', () => {
    const guide = testGuide('A B');
    const { steps } = guide;
    const [a, b] = guide.ids('AB') as [string, string];
    const callout = (title: string): Callout => ({
      id: title,
      type: 'info',
      position: 'after-title',
      title,
      description: '',
    });
    steps.update(a, { settings: { altText: 'A form', textBlocks: [callout('1'), callout('2')] } });
    const { settings } = steps.update(a, { skipped: true, settings: { textBlocks: [callout('3')] } });
    expect(settings).toEqual({ ...defaultStepSettings, altText: 'A form', textBlocks: [callout('3')] });
    expect(steps.require(a)).toMatchObject({ title: 'A', skipped: true });

    expect(() => steps.updateMany([b, 'gone'], { title: 'new' })).toThrow('Step not found: gone');
    expect(steps.require(b).title).toBe('B');
  });
});

describe('moving', () => {
  it.each([
    ['up', 'B D A C E'],
    ['down', 'A C E B D'],
  ] as const)('gathers a spread selection going %s', (action, after) => {
    const guide = testGuide('A B C D E');
    const before = { steps: guide.steps.list(guide.id), guide: guide.changedAt };
    expect(guide.steps.rearrange(guide.ids('BD'), action)).toBe(true);
    expect(guide.outline).toBe(after);
    for (const { id, updatedAt } of before.steps) expect(guide.steps.require(id).updatedAt).toBe(updatedAt);
    expect(guide.changedAt > before.guide).toBe(true);
  });

  it('orders live steps as in the outline and trashed ones behind them', () => {
    const guide = testGuide('A B C D E');
    const { steps } = guide;
    steps.trash(guide.ids('BD'));
    steps.move(guide.ids('E'), { kind: 'inside', id: guide.find('A') });
    const titles = steps.listAll(guide.id).map((step) => step.orderIndex + step.title);
    expect(titles).toEqual(['0A', '1E', '2C', '3B', '4D']);
  });

  it('writes nothing when nothing can move', () => {
    const guide = testGuide('A B');
    const before = guide.changedAt;
    expect(guide.steps.rearrange(guide.ids('A'), 'up')).toBe(false);
    expect(guide.steps.rearrange([], 'down')).toBe(false);
    expect(guide.changedAt).toBe(before);
  });

  it('keeps to one guide', () => {
    const guide = testGuide('A');
    const other = new TestGuide(guide.db, 'X');
    const [a, x] = [guide.find('A'), other.find('X')];
    expect(() => guide.steps.move([a, x], { kind: 'end' })).toThrow('Steps must belong to one guide');
    expect(() => guide.steps.move([a], { kind: 'after', id: x })).toThrow('Target step is in another guide');
    expect(() => guide.steps.rearrange(['gone'], 'up')).toThrow('No steps given');
  });
});

describe('pictures', () => {
  const blur = (id: string): Annotation => ({
    kind: 'blur',
    id,
    x: 1,
    y: 2,
    width: 3,
    height: 4,
    reason: 'manual',
  });
  const word = { text: 'secret', x: 1, y: 2, width: 3, height: 4 };
  const lines = [{ text: 'secret', words: [word] }];
  const edits = { annotations: [blur('1')], crop: { x: 0, y: 0, width: 9, height: 9 } };

  function scannedStep() {
    const guide = testGuide('');
    const { id } = guide.steps.create(guide.id, { imagePath: 'first.png', click: { x: 5, y: 6 } });
    guide.steps.setImageEdits(id, edits);
    guide.steps.applyScan(id, 'secret', [blur('2')], lines);
    return { guide, steps: guide.steps, id };
  }

  it('restores the first picture after replacing and removing', () => {
    const { steps, id } = scannedStep();
    steps.setImage(id, 'second.png');
    expect(steps.setImage(id, 'third.png')).toMatchObject({
      imagePath: 'third.png',
      originalImagePath: 'first.png',
      click: null,
      crop: null,
      annotations: [],
    });
    expect(steps.removeImage(id).imagePath).toBeNull();
    expect(steps.restoreOriginalImage(id)).toMatchObject({
      imagePath: 'first.png',
      originalImagePath: 'first.png',
    });
  });

  it('has nothing to restore for a first picture or a refreshed one', () => {
    const { guide, steps, id } = scannedStep();
    const bare = steps.create(guide.id, {}).id;
    expect(steps.setImage(bare, 'new.png').originalImagePath).toBeNull();
    const refreshed = steps.refreshImage(id, 'turned.png', {
      ...edits,
      click: { x: 7, y: 8 },
      capture: null,
    });
    expect(refreshed).toMatchObject({ ...edits, imagePath: 'turned.png', click: { x: 7, y: 8 } });
    for (const step of [bare, id]) {
      expect(() => steps.restoreOriginalImage(step)).toThrow('This step has no original image to restore');
    }
  });

  it('forgets the recognised text of a picture that is no longer shown', () => {
    const changes = {
      replaced: ({ steps, id }) => steps.setImage(id, 'new.png'),
      removed: ({ steps, id }) => steps.removeImage(id),
      turned: ({ steps, id }) => steps.refreshImage(id, 'new.png', { ...edits, click: null, capture: null }),
      undone: ({ guide, steps, id }) => {
        const [state] = steps.snapshot(guide.id);
        steps.applySnapshot(guide.id, [{ ...state!, id, imagePath: 'new.png' }]);
      },
    } satisfies Record<string, (step: ReturnType<typeof scannedStep>) => void>;
    for (const [name, change] of Object.entries(changes)) {
      const step = scannedStep();
      change(step);
      expect([name, step.steps.require(step.id).ocrText, step.steps.ocrWords(step.id)]).toEqual([
        name,
        null,
        null,
      ]);
    }
  });

  it('adds the blurs of a scan on top and keeps word boxes it was not given', () => {
    const { guide, steps, id } = scannedStep();
    const before = guide.changedAt;
    const step = steps.applyScan(id, 'more', [blur('3')]);
    expect(step).toMatchObject({ ocrText: 'more', annotations: [blur('1'), blur('2'), blur('3')] });
    expect(steps.ocrWords(id)).toEqual(lines);
    steps.setAnnotations(id, []);
    expect(guide.changedAt).toBe(before);
    steps.setImageEdits(id, edits);
    expect(guide.changedAt > before).toBe(true);
  });
});
