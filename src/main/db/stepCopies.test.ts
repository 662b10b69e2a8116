import type { Annotation } from '@shared/annotations';
import type { Branch } from '@shared/records';
import { describe, expect, it } from 'vitest';
import { GuideRepo } from './guides';
import { StepRepo } from './steps';
import { TestGuide, testGuide } from './testSteps';

const choice = (target: string): Branch => ({ id: target, label: 'If so', target });

describe('duplicating', () => {
  it('puts each copy with its substeps behind its original', () => {
    const guide = testGuide('A(B(C) D) E F');
    const created = guide.steps.duplicate(guide.ids('FAB'));
    expect(guide.outline).toBe('A(B(C) D) A(B(C) D) E F F');
    expect(created.map((id) => guide.steps.require(id).title).join('')).toBe('ABCDF');
    expect(new Set([...created, ...guide.ids('ABCDEF')]).size).toBe(11);
  });

  it('carries everything, the word boxes too', () => {
    const guide = testGuide('');
    const { steps } = guide;
    const { id } = steps.create(guide.id, { title: 'A', description: '<p>Do</p>', imagePath: 'a.png' });
    steps.update(id, { status: 'todo', skipped: true, settings: { altText: 'A form' } });
    const original = steps.applyScan(id, 'Save', [], [{ text: 'Save', words: [] }]);
    const copy = steps.require(steps.duplicate([id])[0]!);
    const { id: _, createdAt, updatedAt, ...content } = original;
    expect(copy).toMatchObject({ ...content, orderIndex: 1 });
    expect(steps.ocrWords(copy.id)).toEqual(steps.ocrWords(id));
  });

  it('leads the choices within a copied block to its copies only', () => {
    const guide = testGuide('A(B) C');
    const { steps } = guide;
    const [a, b, c] = guide.ids('ABC') as [string, string, string];
    steps.update(a, { settings: { branches: [choice(b), choice(c), choice('end')] } });
    const [copyOfA, copyOfB] = steps.duplicate([a, c]);
    const targets = steps.require(copyOfA!).settings.branches.map((branch) => branch.target);
    expect(targets).toEqual([copyOfB, c, 'end']);
  });

  it('takes two linked steps that stand for the same one of their set', () => {
    const guide = testGuide('A B');
    const original = { id: 'set-step', parentId: null, orderIndex: 0 };
    const sharedFrom = { guideId: 'set', insertId: 'copy', stamp: '', original };
    guide.steps.updateMany(guide.ids('AB'), { settings: { sharedFrom } });
    guide.steps.duplicate(guide.ids('AB'));
    expect(guide.outline).toBe('A A B B');
  });

  it('changes nothing for steps in the trash', () => {
    const guide = testGuide('A');
    guide.steps.trash(guide.ids('A'));
    const before = guide.changedAt;
    expect(guide.steps.duplicate(guide.ids('A'))).toEqual([]);
    expect(guide.changedAt).toBe(before);
  });
});

describe('importing', () => {
  it('brings the blocks in their outline order, behind a step or at the end', () => {
    const source = testGuide('A B(C)');
    // Nested later than C, yet before it in the outline.
    source.steps.create(source.id, { title: 'D', parentId: source.find('A') });
    const guide = new TestGuide(source.db, 'X(Y) Z');
    guide.steps.importSteps(source.ids('CD'), guide.id, guide.find('Y'));
    guide.steps.importSteps(source.ids('BA'), guide.id, null);
    expect(guide.outline).toBe('X(Y D C) Z A(D) B(C)');
  });

  it.each([
    '0b9d5d0e-6f0a-4a77-8f0b-0d4a3c1f2e11.png',
    '0b9d5d0e6f0a4a778f0b0d4a3c1f2e11-6f0a4a778f0b0d4a3c1f2e110b9d5d0e.png',
  ])('lists each file once and renames those whose name may stand for another picture than %s', (unique) => {
    const source = testGuide('');
    const picture = { kind: 'image', id: '1', x: 0, y: 0, width: 1, height: 1, file: '2.gif' } as const;
    const annotations: Annotation[] = [picture];
    const { id } = source.steps.create(source.id, { imagePath: unique, annotations });
    source.steps.setImage(id, '1.png');
    source.steps.setAnnotations(id, annotations);
    const words = [{ text: 'Save', words: [] }];
    source.steps.applyScan(id, 'Save', [], words);
    source.steps.create(source.id, { imagePath: '1.png' });

    const guide = new TestGuide(source.db, '');
    const ids = source.steps.list(source.id).map((step) => step.id);
    const { created, files } = guide.steps.importSteps(ids, guide.id, null);
    expect(files.map((copy) => copy.file).toSorted()).toEqual([unique, '1.png', '2.gif'].toSorted());
    const nameOf = (file: string) => files.find((copy) => copy.file === file)!.newName;
    expect(nameOf(unique)).toBe(unique);
    expect(nameOf('1.png')).toMatch(/^[\da-f-]{36}\.png$/);
    expect(guide.steps.require(created[0]!)).toMatchObject({
      imagePath: nameOf('1.png'),
      originalImagePath: unique,
      annotations: [{ ...picture, file: nameOf('2.gif') }],
      ocrText: 'Save',
    });
    expect(guide.steps.ocrWords(created[0]!)).toEqual(words);
    expect(guide.steps.require(created[1]!).imagePath).toBe(nameOf('1.png'));
  });

  it('brings the values of the placeholders that the steps use, where the guide lacks them', () => {
    const source = testGuide('A B');
    const ids = source.ids('AB');
    const guides = new GuideRepo(source.db);
    const own = new TestGuide(source.db, 'X');
    const define = (id: string, values: Record<string, string>) => {
      const placeholders = Object.entries(values).map(([key, value]) => ({ key, value }));
      guides.update(id, { settings: { placeholders } });
    };
    define(source.id, { Hotline: '0800 1', Owner: 'Ann', Desk: 'D2', Unused: 'x' });
    define(own.id, { owner: 'Bob' });
    source.steps.update(source.find('A'), {
      description: '<p>Call [[hotline]]</p>',
      title: 'Ask [[Owner]] at [[Desk]]',
    });
    const steps = new StepRepo(source.db, undefined, () => [{ key: 'desk', value: 'D1' }]);
    steps.importSteps(ids, own.id, null);
    expect(guides.require(own.id).settings.placeholders).toEqual([
      { key: 'owner', value: 'Bob' },
      { key: 'Hotline', value: '0800 1' },
    ]);
  });

  it('refuses a wrong guide or place and leaves no copies behind', () => {
    const source = testGuide('A');
    const guide = new TestGuide(source.db, 'X');
    const { steps } = guide;
    const a = source.ids('A');
    expect(() => steps.importSteps(a, source.id, null)).toThrow('Use duplicate to copy steps within a guide');
    expect(() => steps.importSteps(a, 'gone', null)).toThrow('Guide not found: gone');
    expect(() => steps.importSteps(a, guide.id, a[0]!)).toThrow('Target step is in another guide');
    expect(steps.listAll(guide.id)).toHaveLength(1);
  });
});
