import { existsSync } from 'node:fs';
import { type DraftStep, draftStep } from '@shared/docimport/draft';
import { expect, test } from 'vitest';
import { picture } from '../../../../src/main/service/testService';
import { realCore } from '../../../../test/support/realCore';
import { createGuideFromDraft } from './createGuide';

function create(steps: Partial<DraftStep>[], pictures: Uint8Array[]) {
  const images = pictures.map((bytes) => ({ bytes, mime: 'image/png' }));
  const draft = { title: 'New', introHtml: '<p>Why</p>', steps: steps.map(draftStep) };
  return createGuideFromDraft(draft, images, null);
}

test('a guide has the steps of its draft, and one file for each picture', async () => {
  const { filesOf } = realCore();
  const guide = await create(
    [
      { title: 'Substep', depth: 1 },
      { title: 'Open', image: 1 },
      { title: 'Part', section: true },
      { title: 'Press', depth: 1, image: 1, notes: [{ type: 'info', title: '', text: '<a>' }] },
      { title: 'Lost', image: 7 },
    ],
    [picture(0), picture(1)],
  );
  expect(guide).toMatchObject({ title: 'New', description: '<p>Why</p>' });
  const steps = await api.steps.list(guide.id);
  const titleOf = (id: string | null) => steps.find((step) => step.id === id)?.title;
  const [file] = filesOf(guide.id);
  expect(steps.map((step) => [step.title, titleOf(step.parentId), step.imagePath])).toEqual([
    ['Substep', undefined, null],
    ['Open', undefined, file],
    ['Part', undefined, null],
    ['Press', 'Open', file],
    ['Lost', undefined, null],
  ]);
  expect(steps[2]!.settings.contentBlock).toBe(true);
  expect(steps[3]!.settings.textBlocks).toMatchObject([{ type: 'info', description: '<a>' }]);
  expect(filesOf(guide.id)).toHaveLength(1);
});

test('a guide that cannot be finished leaves nothing behind', async () => {
  const { files } = realCore();
  const made: string[] = [];
  const ensureDir = files.ensureDir.bind(files);
  files.ensureDir = (id) => {
    made.push(id);
    return ensureDir(id);
  };
  const creating = create([{ image: 0 }, { image: 1 }], [picture(), new Uint8Array(9)]);
  await expect(creating).rejects.toThrow('Unsupported image');
  expect(await api.guides.list()).toEqual([]);
  expect(made).toHaveLength(1);
  expect(existsSync(files.dirFor(made[0]!))).toBe(false);
});
