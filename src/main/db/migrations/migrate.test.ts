import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { openDatabase } from '../database';
import { testFolder, testLibrary, writeOldLibrary } from '../testLibrary';
import { currentVersion, migrate } from '.';

function openOldLibrary(version: number) {
  const file = join(testFolder(), 'old.db');
  writeOldLibrary(file, version);
  const db = openDatabase(file);
  onTestFinished(() => {
    db.close();
  });
  return db;
}

it('leaves an up-to-date library alone', () => {
  const { db } = testLibrary();
  const beforeUpgrade = vi.fn();
  expect(migrate(db, { beforeUpgrade })).toEqual([]);
  expect(beforeUpgrade).not.toHaveBeenCalled();
});

it('upgrades an existing library after the hook has run', () => {
  const db = openOldLibrary(5);
  db.exec("INSERT INTO folders VALUES ('f', 'Old folder', NULL, '', '')");
  const versions: number[][] = [];
  const beforeUpgrade = (from: number, to: number) => versions.push([from, to, currentVersion(db)]);
  expect(migrate(db, { beforeUpgrade })).toEqual([6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19]);
  expect(versions).toEqual([[5, 19, 5]]);
  expect(db.prepare('SELECT keep_off_sites FROM folders').pluck().get()).toBe(0);
});

it('takes what the steps hide for what is hidden on their pictures', () => {
  const db = openOldLibrary(8);
  const blur = { kind: 'blur', id: 'b', x: 1.5, y: 2, width: 3, height: 4, reason: 'manual' };
  const add = db.prepare(
    "INSERT INTO steps (id, guide_id, order_index, image_path, annotations, crop, created_at, updated_at) VALUES (?, 'g', 0, ?, ?, ?, '', '')",
  );
  db.exec("INSERT INTO guides (id, title, created_at, updated_at) VALUES ('g', '', '', '')");
  add.run('hides', 'a.png', JSON.stringify([{ kind: 'pen', id: 'p', points: [] }, null, blur]), null);
  add.run('damaged', 'b.png', '[{"kind": "blur"', '{"x": 0}');
  add.run('plain', null, '[]', null);
  migrate(db);
  const rows = db.prepare('SELECT step_id, picture, blurs, cropped FROM hidden ORDER BY picture').raw().all();
  expect(rows).toEqual([
    ['hides', 'a.png', JSON.stringify([blur]), 0],
    ['damaged', 'b.png', '[]', 1],
  ]);
});

it('has guides with copied steps know that the one in which these were captured hides something', () => {
  const db = openOldLibrary(12);
  const blurs = JSON.stringify([
    { kind: 'blur', id: 'b', x: 0, y: 0, width: 9, height: 9, reason: 'manual' },
  ]);
  const guide = db.prepare(
    "INSERT OR IGNORE INTO guides (id, title, created_at, updated_at) VALUES (?, '', '', '')",
  );
  const step = db.prepare(
    "INSERT INTO steps (id, guide_id, order_index, image_path, crop, capture_meta, created_at, updated_at) VALUES (?, ?, 0, ?, ?, ?, ?, '')",
  );
  const hidden = db.prepare('INSERT INTO hidden (step_id, picture, guide_id, blurs) VALUES (?, ?, ?, ?)');
  const captured = '{"window": "Keller"}';
  const steps: [guideId: string, picture: string, at: number, hides?: 'blur' | 'crop', isPurged?: true][] = [
    ['arrived before its source', 'a', 2],
    ['source', 'a', 1],
    ['source', 'hiding', 1, 'crop'],
    ['copy', 'a', 2],
    ['hides nothing from its source', 'a', 2],
    ['hides nothing from its source', 'hiding', 2],
    ['made reusable', 'b', 1, undefined, true],
    ['made reusable', 'c', 1, 'blur', true],
    ['set', 'b', 2],
    ['made reusable', 'b', 3],
    ['open source', 'd', 1],
    ['hides on its own', 'd', 2],
    ['hides on its own', 'e', 2, 'blur'],
  ];
  for (const [id, [guideId, picture, at, hides, isPurged]] of steps.entries()) {
    guide.run(guideId);
    hidden.run(id, picture, guideId, hides === 'blur' ? blurs : '[]');
    if (!isPurged) step.run(id, guideId, picture, hides === 'crop' ? '{}' : null, captured, at);
  }
  guide.run('screenshot');
  step.run('s', 'screenshot', 'a', null, null, 2);
  hidden.run('s', 'a', 'screenshot', '[]');
  migrate(db);
  const told = db.prepare(
    'SELECT guide_id, picture FROM hidden WHERE picture IN (SELECT id FROM guides) AND cropped ORDER BY 1',
  );
  expect(told.raw().all()).toEqual([
    ['arrived before its source', 'source'],
    ['copy', 'source'],
    ['set', 'made reusable'],
  ]);
});

it('forgets that linked steps uncovered what their set did, and only that', () => {
  const db = openOldLibrary(16);
  const blurs = (...ids: string[]) => JSON.stringify(ids.map((id) => ({ kind: 'blur', id, x: 0 })));
  const link = (guideId: string) => JSON.stringify({ sharedFrom: { guideId, original: { id: 'original' } } });
  const guide = db.prepare("INSERT INTO guides (id, title, created_at, updated_at) VALUES (?, '', '', '')");
  const step = db.prepare(
    "INSERT INTO steps (id, guide_id, order_index, settings, created_at, updated_at) VALUES (?, 'user', 0, ?, '', '')",
  );
  const hidden = db.prepare('INSERT INTO hidden VALUES (?, ?, ?, ?, ?, NULL, 0, NULL)');
  for (const id of ['set', 'user']) guide.run(id);
  hidden.run('original', 'a.png', 'set', blurs('hidden'), blurs('bare'));
  hidden.run('original', 'damaged.png', 'set', '[{"id"', '[]');
  const bare = blurs('bare', 'hidden');
  const steps: [id: string, settings: string, picture: string, uncovered: string, left: string][] = [
    ['linked', link('set'), 'a.png', bare, blurs('hidden')],
    ['shows another picture', link('set'), 'b.png', bare, bare],
    ['set is gone', link('gone'), 'a.png', bare, bare],
    ['ordinary', '{"sharedFrom": null}', 'a.png', bare, bare],
    ['settings are damaged', '{"sharedFrom"', 'a.png', bare, bare],
    ['marks are damaged', link('set'), 'a.png', '[{"id"', '[]'],
    ['marks are no blurs', link('set'), 'a.png', '["hidden", 5, null]', '[]'],
    ['set is damaged', link('set'), 'damaged.png', bare, '[]'],
  ];
  for (const [id, settings, picture, uncovered] of steps) {
    step.run(id, settings);
    hidden.run(id, picture, 'user', '[]', uncovered);
  }
  migrate(db);
  const left = db.prepare(
    "SELECT step_id, uncovered FROM hidden WHERE guide_id = 'user' AND picture LIKE '%.png' ORDER BY rowid",
  );
  expect(left.raw().all()).toEqual(steps.map(([id, , , , uncovered]) => [id, uncovered]));
  expect(db.prepare("SELECT uncovered FROM hidden WHERE picture = 'a.png'").pluck().get()).toBe(
    blurs('bare'),
  );
  const copies = db.prepare("SELECT step_id FROM hidden WHERE picture = 'set' AND copy_of = 'original'");
  expect(copies.pluck().all()).toEqual([
    'linked',
    'shows another picture',
    'marks are damaged',
    'marks are no blurs',
    'set is damaged',
  ]);
});

it('has Chinese and Japanese texts indexed again, and no others', () => {
  const db = openOldLibrary(9);
  db.exec(`
    INSERT INTO search_guides (rowid, title, body) VALUES (1, '登録', ''), (2, 'Save', 'Écran');
    INSERT INTO search_steps (rowid, title, body, screen) VALUES (1, 'Save', '', ''), (2, 'Save', '', 'の');
    INSERT INTO search_meta VALUES ('a', 'guide', 't', 1), ('b', 'guide', 't', 2), ('c', 'step', 't', 1), ('d', 'step', 't', 2);
  `);
  migrate(db);
  const due = db.prepare("SELECT id FROM search_meta WHERE updated_at <> 't' ORDER BY id").pluck();
  expect(due.all()).toEqual(['a', 'd']);
});

it('keeps the versions before a migration that fails', () => {
  const db = openOldLibrary(5);
  db.exec('CREATE TABLE guide_sync (in_the_way)');
  expect(() => migrate(db)).toThrow('guide_sync already exists');
  expect(currentVersion(db)).toBe(6);
  db.exec('DROP TABLE guide_sync');
  expect(migrate(db)).toEqual([7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19]);
});

it('changes nothing when the hook fails', () => {
  const db = openOldLibrary(5);
  const beforeUpgrade = () => {
    throw new Error('disk full');
  };
  expect(() => migrate(db, { beforeUpgrade })).toThrow('disk full');
  expect(currentVersion(db)).toBe(5);
});

it('lets everything of a guide go with it, and keeps the guides of a deleted folder', () => {
  const { db } = testLibrary();
  db.exec(`
    INSERT INTO folders (id, title, parent_id, created_at, updated_at) VALUES ('f', '', NULL, '', ''), ('sub', '', 'f', '', '');
    INSERT INTO guides (id, title, folder_id, created_at, updated_at) VALUES ('g', '', 'sub', '', '');
    INSERT INTO steps (id, guide_id, order_index, created_at, updated_at) VALUES ('s', 'g', 0, '', '');
    INSERT INTO guide_versions (id, guide_id, data, created_at) VALUES ('v', 'g', '', '');
    INSERT INTO guide_sync VALUES ('g', 'c', 1, '', '', '');
    DELETE FROM folders WHERE id = 'f';
  `);
  const count = (table: string) => db.prepare(`SELECT count(*) FROM ${table}`).pluck().get();
  expect(count('folders')).toBe(0);
  expect(db.prepare('SELECT folder_id FROM guides').pluck().get()).toBeNull();
  db.exec("DELETE FROM guides WHERE id = 'g'");
  expect(['steps', 'guide_versions', 'guide_sync'].map(count)).toEqual([0, 0, 0]);
});
