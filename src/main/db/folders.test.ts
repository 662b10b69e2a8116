import { beforeEach, expect, it } from 'vitest';
import type { Db } from './database';
import { FolderRepo } from './folders';
import { GuideRepo } from './guides';
import { StepRepo } from './steps';
import { testLibrary } from './testLibrary';

let db: Db;
let folders: FolderRepo;
let guides: GuideRepo;

beforeEach(() => {
  db = testLibrary().db;
  folders = new FolderRepo(db);
  guides = new GuideRepo(db);
});

/** Three levels of folders with one guide in each. */
function tree() {
  const top = folders.create('Top');
  const middle = folders.create('Middle', top.id);
  const bottom = folders.create('Bottom', middle.id);
  const filed = [top, middle, bottom].map((folder) => guides.create({ folderId: folder.id }).id);
  return { top, middle, bottom, filed };
}

it('lists folders by title and refuses empty titles', () => {
  for (const title of ['beta', '  Alpha ', 'Gamma']) folders.create(title);
  expect(folders.list().map((folder) => folder.title)).toEqual(['Alpha', 'beta', 'Gamma']);
  expect(() => folders.create('  ')).toThrow('Folder title cannot be empty');
  expect(() => folders.create('x', 'gone')).toThrow('Folder not found: gone');
});

it('moves a folder anywhere but into itself', () => {
  const { top, middle, bottom } = tree();
  for (const target of [top, bottom]) {
    expect(() => folders.move(top.id, target.id)).toThrow(
      'A folder cannot be moved into itself or one of its subfolders',
    );
  }
  expect(folders.move(bottom.id, top.id).parentId).toBe(top.id);
  expect(folders.move(middle.id, null).parentId).toBeNull();
  expect(folders.descendantIds(top.id)).toEqual([top.id, bottom.id]);
});

it('keeps only the marked folder off websites', () => {
  const { top, middle } = tree();
  expect(folders.setKeepOffSites(top.id, true).keepOffSites).toBe(true);
  expect(folders.get(middle.id)?.keepOffSites).toBe(false);
});

it('deletes a tree of folders and leaves its guides at the top level', () => {
  const { top, filed } = tree();
  expect(folders.delete(top.id, false)).toEqual([]);
  expect(folders.list()).toEqual([]);
  expect(filed.map((id) => guides.require(id).folderId)).toEqual([null, null, null]);
});

it('deletes a tree of folders with its guides and their steps', () => {
  const { top, filed } = tree();
  const other = guides.create().id;
  const steps = new StepRepo(db);
  const [lost, kept] = [filed[2]!, other].map((guide) => steps.create(guide, {}).id);
  expect(folders.delete(top.id, true).sort()).toEqual(filed.sort());
  expect([steps.get(lost!), steps.get(kept!)?.guideId]).toEqual([null, other]);
});
