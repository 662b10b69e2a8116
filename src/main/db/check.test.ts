import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { checkLibraryFile, inspectLibrary, openForeign } from './check';
import { DB_FILE } from './database';
import { GuideRepo } from './guides';
import { SearchIndex } from './search';
import { testLibrary } from './testLibrary';

it('refuses a sound database without the tables it must hold', () => {
  const { dataDir } = testLibrary();
  const db = openForeign(join(dataDir, DB_FILE));
  expect(inspectLibrary(db, { requireTables: ['guides', 'steps'] })).toBeNull();
  expect(inspectLibrary(db, { requireTables: ['guides', 'recipes'] })).toEqual({
    kind: 'foreign',
    message: 'This file isn’t a Dovra library.',
  });
  expect(() => db.exec('DELETE FROM guides')).toThrow('readonly');
  db.close();
});

it('finds a page that two tables use, though each is sound by itself', () => {
  const { db, dataDir } = testLibrary();
  db.unsafeMode(true).exec(`
    CREATE TABLE a (x); CREATE TABLE b (x);
    PRAGMA writable_schema = ON;
    UPDATE sqlite_schema SET rootpage = (SELECT rootpage FROM sqlite_schema WHERE name = 'a') WHERE name = 'b';
  `);
  expect(checkLibraryFile(join(dataDir, DB_FILE))).toMatchObject({ kind: 'damaged' });
});

describe('a damaged search index', () => {
  it.each(['DELETE FROM search_guides_content', 'DELETE FROM search_guides_data'])(
    'costs no library and is made anew: %s',
    (damage) => {
      const { db, dataDir } = testLibrary();
      const guide = new GuideRepo(db).create({ title: 'Payroll' });
      const search = new SearchIndex(db);
      search.sync();
      db.unsafeMode(true).exec(damage);
      expect(checkLibraryFile(join(dataDir, DB_FILE))).toBeNull();
      expect(search.search('payroll').guides.map((hit) => hit.guideId)).toEqual([guide.id]);

      db.exec(damage);
      new GuideRepo(db).update(guide.id, { title: 'Wages' });
      expect(search.search('wages').guides.map((hit) => hit.guideId)).toEqual([guide.id]);
    },
  );
});
