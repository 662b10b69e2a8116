import type { BlurMark } from '@shared/annotations';
import { noApproval } from '@shared/approval';
import { beforeEach, expect, it } from 'vitest';
import type { Db } from './database';
import { GuideRepo } from './guides';
import { StepRepo } from './steps';
import { testLibrary } from './testLibrary';
import { MAX_AUTO, VersionRepo } from './versions';

const MINUTE = 60_000;

let db: Db;
let guides: GuideRepo;
let steps: StepRepo;
let versions: VersionRepo;
let guideId: string;

beforeEach(() => {
  db = testLibrary().db;
  guides = new GuideRepo(db);
  steps = new StepRepo(db);
  versions = new VersionRepo(db, guides, steps);
  guideId = guides.create({ title: 'Print a label' }).id;
});

it('saves automatic versions of a changed guide, half an hour apart', () => {
  expect(versions.autoSave(guideId)).toBeNull();
  steps.create(guideId, { title: 'One' });
  expect(versions.autoSave(guideId)).toMatchObject({ auto: true, label: '', stepCount: 1 });
  const named = versions.create(guideId, 'By hand');
  const later = (minutes: number) => Date.parse(named.createdAt) + minutes * MINUTE;
  expect(versions.autoSave(guideId, later(31))).toBeNull();
  guides.update(guideId, { title: 'Print two labels' });
  expect(versions.autoSave(guideId, later(29))).toBeNull();
  expect(versions.autoSave(guideId, later(31))).not.toBeNull();
  expect(versions.autoSave('gone')).toBeNull();
});

it('keeps the newest automatic versions and every named one', () => {
  const [oldest, renamed, spaced] = ['', '', ''].map(() => versions.create(guideId, '', true));
  versions.rename(renamed!.id, ` ${'x'.repeat(130)} `);
  versions.rename(spaced!.id, '  ');
  const named = versions.create(guideId, 'By hand');
  for (let count = 0; count < MAX_AUTO - 1; count += 1) versions.create(guideId, '', true);

  const kept = versions.list(guideId);
  expect(kept.filter((version) => version.auto)).toHaveLength(MAX_AUTO);
  expect(kept.slice(-3)).toEqual([
    named,
    { ...spaced, label: '' },
    { ...renamed, auto: false, label: 'x'.repeat(120) },
  ]);
  expect(versions.get(oldest!.id)).toBeNull();
});

it('shows the live steps of a version, content blocks uncounted', () => {
  const blur: BlurMark = { kind: 'blur', id: 'b', x: 1, y: 2, width: 30, height: 9, reason: 'manual' };
  const parent = steps.create(guideId, { title: 'One', imagePath: 'one.png', annotations: [blur] });
  const block = steps.create(guideId, { parentId: parent.id, settings: { contentBlock: true } });
  steps.trash([steps.create(guideId, {}).id]);
  const { id } = versions.create(guideId);
  const found: BlurMark = { ...blur, id: 'f', y: 50, reason: 'email' };
  steps.applyScan(parent.id, '', [found]);
  expect(versions.get(id)).toMatchObject({
    title: 'Print a label',
    stepCount: 1,
    steps: [
      {
        id: parent.id,
        parentId: null,
        title: 'One',
        picture: { annotations: [blur, found] },
        contentBlock: false,
      },
      { id: block.id, parentId: parent.id, title: '', picture: null, contentBlock: true },
    ],
  });
  expect(versions.content(id, guideId)?.steps).toHaveLength(2);
  expect(versions.content(id, guides.create().id)).toBeNull();
});

it('restores a guide with purged steps, and can undo that', () => {
  const parent = steps.create(guideId, { title: 'Parent', imagePath: 'parent.png' });
  const child = steps.create(guideId, { title: 'Child', parentId: parent.id });
  guides.setTags([guideId], { add: ['printing'] });
  const before = versions.create(guideId, 'First');

  steps.trash([parent.id]);
  steps.purge([parent.id]);
  const added = steps.create(guideId, { title: 'Added' });
  guides.setTags([guideId], { remove: ['printing'] });
  const approval = { ...noApproval, status: 'review' as const };
  const published = { html: { id: 'page', url: 'https://x.org/page' } } as object;
  const settings = { approval, published, keepOffSites: true };
  const changed = guides.update(guideId, { title: 'Changed', settings });

  versions.restore(before.id);
  const restored = guides.require(guideId);
  expect(restored).toMatchObject({ title: 'Print a label', tags: ['printing'] });
  expect(restored.settings).toEqual(changed.settings);
  expect(restored.updatedAt > changed.updatedAt).toBe(true);
  expect(steps.list(guideId)).toMatchObject([
    { id: parent.id, title: 'Parent', imagePath: 'parent.png' },
    { id: child.id, title: 'Child', parentId: parent.id },
  ]);
  expect(steps.listTrash(guideId).map((step) => step.id)).toEqual([added.id]);

  const [undo] = versions.list(guideId);
  expect(undo).toMatchObject({ auto: false, label: expect.stringMatching(/^Before restoring .*\d/) });
  versions.restore(undo!.id);
  expect(guides.require(guideId).title).toBe('Changed');
  expect(steps.list(guideId).map((step) => step.title)).toEqual(['Added']);
});

it('keeps off websites what was internal when the version was saved', () => {
  guides.update(guideId, { settings: { keepOffSites: true } });
  const { id } = versions.create(guideId);
  guides.update(guideId, { settings: { keepOffSites: false } });
  versions.restore(id);
  expect(guides.require(guideId).settings.keepOffSites).toBe(true);
});

it('refuses a version that is gone or damaged and leaves the guide alone', () => {
  const step = steps.create(guideId, { title: 'One' });
  const { id } = versions.create(guideId);
  db.prepare(`UPDATE guide_versions SET data = '{"guide":{}'`).run();
  expect(() => versions.restore('gone')).toThrow('That version no longer exists');
  expect(() => versions.restore(id)).toThrow('This version is damaged and cannot be restored');
  expect(versions.get(id)).toBeNull();
  expect(steps.list(guideId)).toEqual([step]);
});
