import { BUILT_IN_TEMPLATES } from '@shared/export/template/builtInTemplates';
import { beforeEach, expect, test } from 'vitest';
import type { Db } from './database';
import { TemplateRepo } from './templates';
import { testLibrary } from './testLibrary';

const [modern] = BUILT_IN_TEMPLATES as [(typeof BUILT_IN_TEMPLATES)[number]];
let db: Db;
let designs: TemplateRepo;

beforeEach(() => {
  ({ db } = testLibrary());
  designs = new TemplateRepo(db);
});

const ownNames = () =>
  designs
    .list()
    .slice(BUILT_IN_TEMPLATES.length)
    .map(({ name }) => name);

test('a changed built-in design becomes one of the person’s own, and stays the same one from then on', () => {
  const own = designs.save({ ...modern, name: 'ours' });
  expect(own).toMatchObject({ builtIn: false, body: modern.body });
  expect(designs.save({ ...own, name: 'Zebra' }).id).toBe(own.id);
  designs.save({ ...modern, name: 'apple' });
  expect(ownNames()).toEqual(['apple', 'Zebra']);
  expect(designs.get(modern.id)).toEqual(modern);
  designs.delete(modern.id);
  designs.delete(own.id);
  expect(designs.list()).toHaveLength(BUILT_IN_TEMPLATES.length + 1);
});

test('a design travels as a file, and arrives under a name of its own', () => {
  const text = designs.exportJson(modern.id);
  const { dovraTemplate } = JSON.parse(text);
  expect(Object.keys(dovraTemplate).slice(0, 4)).toEqual(['id', 'name', 'version', 'page']);
  const first = designs.import(text);
  expect(first).toEqual({ ...modern, id: first.id, name: 'Modern (2)', builtIn: false });
  expect(designs.import(text).name).toBe('Modern (3)');
  expect(() => designs.exportJson('gone')).toThrow('That design no longer exists');
});

test.each([
  ['', 'This file isn’t a Dovra design.'],
  ['{"dovraTemplate": "x"}', 'This file isn’t a Dovra design.'],
  ['x'.repeat(9_000_000), 'This file is too large to be a Dovra design.'],
])('other files are refused', (text, message) => {
  expect(() => designs.import(text)).toThrow(message);
  expect(ownNames()).toEqual([]);
});

test('a design that is too large leaves the saved one as it was', () => {
  const own = designs.save({ ...modern, name: 'Ours' });
  const large = { ...own.header.left, image: `data:image/png;base64,${'A'.repeat(9_000_000)}` };
  expect(() => designs.save({ ...own, header: { ...own.header, left: large } })).toThrow(
    'This design is too large. Use smaller images for logos and pictures.',
  );
  expect(designs.get(own.id)).toEqual(own);
});

test('a damaged design is still listed', () => {
  const { id } = designs.save({ ...modern, name: 'Ours' });
  db.prepare("UPDATE doc_templates SET data = '{'").run();
  expect(designs.get(id)).toMatchObject({ id, name: 'Untitled template', page: modern.page });
});
