import { describe, expect, it } from 'vitest';
import { type TestGuide, testGuide } from './testSteps';

const trashTimes = (guide: TestGuide, titles: string) =>
  guide.ids(titles).map((id) => guide.steps.require(id).deletedAt);

describe('the trash', () => {
  it('takes everything nested along and keeps earlier trash times', () => {
    const guide = testGuide('A(B(C) D) E');
    const { steps } = guide;
    steps.trash(guide.ids('D'));
    const [early] = trashTimes(guide, 'D');
    steps.trash(guide.ids('A'));
    const times = trashTimes(guide, 'ABCD');
    expect(times).toEqual([times[0], times[0], times[0], early]);
    expect(steps.listTrash(guide.id).map((step) => step.title)).toEqual(['A', 'B', 'C', 'D']);
    expect(guide.outline).toBe('E');
    steps.restore(guide.ids('A'));
    expect(guide.outline).toBe('A(B(C) D) E');
  });

  it('restores a substep to the top level while its parent stays', () => {
    const guide = testGuide('A(B(C)) D');
    guide.steps.trash(guide.ids('A'));
    guide.steps.restore(guide.ids('B'));
    expect(guide.outline).toBe('B(C) D');
    guide.steps.restore(guide.ids('A'));
    expect(guide.outline).toBe('A B(C) D');
  });
});

describe('purging', () => {
  it('deletes only what is in the trash', () => {
    const guide = testGuide('A(B) C');
    const { steps } = guide;
    expect(steps.purge(guide.ids('AC'))).toEqual([]);
    steps.trash(guide.ids('B'));
    steps.purge(guide.ids('A'));
    expect(steps.listAll(guide.id).map((step) => step.title)).toEqual(['A', 'C']);
  });

  function purge({ steps }: TestGuide, id: string): string[] {
    steps.trash([id]);
    return steps.purge([id]).map((unused) => unused.file);
  }

  it('reports the files of a step once no copy of it is left', () => {
    const guide = testGuide('');
    const { id } = guide.steps.create(guide.id, { imagePath: 'first.png' });
    guide.steps.setImage(id, 'second.png');
    const [copy] = guide.steps.duplicate([id]) as [string];
    expect(purge(guide, id)).toEqual([]);
    expect(purge(guide, copy)).toEqual(['second.png', 'first.png']);
  });

  it('keeps a file that a version or a picture placed on another step names', () => {
    const guide = testGuide('');
    const { steps } = guide;
    const saved = steps.create(guide.id, { imagePath: 'the "new" one.png' }).id;
    guide.db
      .prepare("INSERT INTO guide_versions (id, guide_id, data, created_at) VALUES ('1', ?, ?, '')")
      .run(guide.id, JSON.stringify({ steps: steps.snapshot(guide.id) }));
    const placed = steps.create(guide.id, { imagePath: 'logo.png' }).id;
    const picture = { kind: 'image', id: '1', x: 0, y: 0, width: 1, height: 1, file: 'logo.png' } as const;
    steps.create(guide.id, { annotations: [picture] });
    expect([purge(guide, saved), purge(guide, placed)]).toEqual([[], []]);
  });

  it('keeps a file that undo can bring back to a step', () => {
    const guide = testGuide('');
    const { steps } = guide;
    const { id } = steps.create(guide.id, { imagePath: 'upright.png' });
    const [copy] = steps.duplicate([id]) as [string];
    steps.refreshImage(id, 'turned.png', { annotations: [], crop: null, click: null, capture: null });
    expect(purge(guide, copy)).toEqual([]);
    expect(purge(guide, id)).toEqual(['turned.png']);
  });
});
