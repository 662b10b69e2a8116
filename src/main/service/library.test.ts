import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { noApproval } from '@shared/approval';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openDatabase } from '../db/database';
import { GuideRepo } from '../db/guides';
import { picture, testService } from './testService';

test('changes are announced, answers of nothing new are not', async () => {
  const { api, changes } = testService();
  const guide = await api.guides.create({ title: 'Setup' });
  await api.guides.setFavorite([guide.id], true);
  expect(changes()).toBe(2);
  await api.versions.create(guide.id, 'First');
  expect(await api.guides.get('gone')).toBeNull();
  expect(() => api.guides.update('gone', {})).toThrow('Guide not found: gone');
  expect(await api.search.query('?!')).toEqual({ query: '?!', guides: [], steps: [] });
  expect(changes()).toBe(0);
});

test('a patch of a guide cannot approve it', async () => {
  const { api } = testService();
  const { id } = await api.guides.create();
  const approval = { ...noApproval, status: 'approved' as const, approver: 'Sam' };
  const guide = await api.guides.update(id, { title: 'New', settings: { approval, focusedView: true } });
  expect(guide).toMatchObject({ title: 'New', settings: { approval: noApproval, focusedView: true } });
});

test('reading the library moves no change time into the future', async () => {
  const { api } = testService();
  for (let count = 0; count < 20; count++) await api.guides.create();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10_000 });
  onTestFinished(() => void vi.useRealTimers());
  for (let count = 0; count < 20; count++) await api.guides.list();
  const { createdAt } = await api.folders.create({ title: 'New' });
  expect(createdAt).toBe(new Date().toISOString());
});

test('a copy has its own pictures, and one that cannot be completed leaves nothing', async () => {
  const { api, db, files, filesOf, changes } = testService();
  const { id } = await api.guides.create({ title: 'Setup' });
  expect((await api.guides.duplicate(id)).title).toBe('Copy of Setup');
  await api.steps.addImages(id, [picture()], null);
  const copy = await api.guides.duplicate(id);
  expect(filesOf(copy.id)).toEqual(filesOf(id));

  changes();
  const before = await api.guides.list();
  vi.spyOn(files, 'copyGuide').mockImplementation((_from, to) => {
    // What the library would hold if the application were killed now.
    const other = openDatabase(db.name);
    expect(new GuideRepo(other).list()).toHaveLength(before.length);
    other.close();
    mkdirSync(files.dirFor(to), { recursive: true });
    throw new Error('no space left');
  });
  await expect(api.guides.duplicate(id)).rejects.toThrow('no space left');
  expect(await api.guides.list()).toEqual(before);
  expect(changes()).toBe(0);
});

test('a picture folder that cannot be removed keeps no other one, and pages are told', async () => {
  const { api, files, filesOf, changes } = testService();
  const folder = await api.folders.create({ title: 'Old' });
  const kept = await api.guides.create({ folderId: folder.id });
  const gone = await api.guides.create({ folderId: folder.id });
  for (const { id } of [kept, gone]) writeFileSync(join(files.ensureDir(id), 'a.png'), '');
  const remove = files.removeGuide.bind(files);
  vi.spyOn(files, 'removeGuide').mockImplementation((id) => {
    if (id === kept.id) throw new Error('in use');
    remove(id);
  });
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  changes();
  await api.folders.delete(folder.id, { deleteGuides: true });
  expect([filesOf(kept.id), filesOf(gone.id)]).toEqual([['a.png'], []]);
  expect(log).toHaveBeenCalledTimes(1);
  expect(changes()).toBe(1);
});

test('guides of a deleted folder can stay', async () => {
  const { api } = testService();
  const folder = await api.folders.create({ title: 'Old' });
  const guide = await api.guides.create({ folderId: folder.id });
  await api.folders.delete(folder.id, { deleteGuides: false });
  expect((await api.guides.get(guide.id))?.folderId).toBeNull();
  const other = await api.folders.create({ title: 'New' });
  const marked = await api.folders.setKeepOffSites(other.id, 'true' as unknown as boolean);
  expect(marked.keepOffSites).toBe(false);
});

test('nothing is written where the person did not choose it', async () => {
  const { api } = testService();
  const job = { format: 'html' as const, target: { dir: '/tmp', name: 'a' }, files: [], main: '' };
  await expect(api.export.write(job)).rejects.toThrow('Choose where to save first.');
  expect(() => api.site.begin('/tmp', 'Help')).toThrow('Choose where to save first.');
});

test('parts that are still to be built say so', async () => {
  const { api } = testService();
  expect(() => api.recording.finish()).toThrow('Screen recording is unavailable.');
  expect(await api.recording.recovery()).toBeNull();
});
