import type { ReplaceResults } from '@shared/replace';
import { expect, test } from 'vitest';
import { picture, testService } from '../service/testService';
import { transaction } from './database';
import { GuideRepo } from './guides';
import { TextReplacer } from './replace';
import { StepRepo } from './steps';
import { VersionRepo } from './versions';

const QUERY = { find: 'acme', matchCase: false, wholeWord: false };
const ALL = { kind: 'all' } as const;
const keysOf = ({ guides }: ReplaceResults) => guides.flatMap(({ matches }) => matches.map(({ key }) => key));

async function library() {
  const service = testService();
  const { api } = service;
  const { id } = await api.guides.create({ title: 'Acme' });
  await api.steps.create(id, { title: 'About Acme', settings: { contentBlock: true } });
  const parent = await api.steps.create(id, { description: '<p>&#65;cme and Acme</p>' });
  const step = (await api.steps.addImages(id, [picture()], null))[0]!;
  await api.steps.move([step.id], { kind: 'inside', id: parent.id });
  await api.steps.update(step.id, {
    settings: {
      textBlocks: [{ id: 'c', type: 'info', position: 'after-title', title: 'Acme', description: 'Acme' }],
      altText: 'Acme',
      branches: [{ id: 'b', label: 'Acme', target: 'end' }],
    },
  });
  await api.steps.setImageEdits(step.id, {
    annotations: [{ kind: 'text', id: 't', text: 'Acme' } as never],
    crop: null,
  });
  const sharedFrom = { guideId: 'set', insertId: 'i', stamp: '' };
  await api.steps.create(id, { title: 'Acme', settings: { sharedFrom } });
  return { ...service, id };
}

test('finds every kind of text in reading order, and only counts linked copies', async () => {
  const { api, id } = await library();
  const results = await api.replace.find(QUERY, { kind: 'guides', ids: [id, 'gone', id] });
  expect(results).toMatchObject({ total: 9, inCopies: 1 });
  expect(results.guides.flatMap(({ matches }) => matches.map(({ label }) => label))).toEqual([
    'Guide title',
    'Text section · title',
    'Step 1 · description',
    ...['callout title', 'callout', 'alt text', 'choice', 'text on the screenshot'].map(
      (name) => `Step 1.1 · ${name}`,
    ),
  ]);
  expect((await api.replace.find({ ...QUERY, find: '  ' }, ALL)).total).toBe(0);
});

test('no guide of a large library is left out', () => {
  const { db } = testService();
  const guides = new GuideRepo(db);
  const ids = transaction(db, () => Array.from({ length: 2001 }, () => guides.create({ title: 'Acme' }).id));
  const steps = new StepRepo(db);
  const replacer = new TextReplacer(db, guides, steps, new VersionRepo(db, guides, steps));
  for (const scope of [ALL, { kind: 'guides', ids } as const])
    expect(replacer.find(QUERY, scope).total).toBe(ids.length);
});

test('replaces in the chosen texts only, and the saved version puts them back', async () => {
  const { api, id, changes } = await library();
  const before = await api.steps.snapshot(id, { text: true });
  const [title, spared, ...others] = keysOf(await api.replace.find(QUERY, ALL));
  const outcome = await api.replace.apply(QUERY, '', ALL, [title!, ...others]);

  expect(outcome).toMatchObject({ guides: 1, replacements: 8 });
  expect(keysOf(await api.replace.find(QUERY, ALL))).toEqual([spared]);
  expect((await api.guides.get(id))!.title).toBe('Untitled');
  changes();
  expect((await api.replace.apply(QUERY, '', ALL, others)).guides).toBe(0);
  expect(changes()).toBe(0);
  expect(await api.versions.list(id)).toMatchObject([{ label: 'Before replacing “acme”' }]);

  await api.replace.undo(outcome.versions.map(({ versionId }) => versionId));
  expect(await api.steps.snapshot(id, { text: true })).toEqual(before);
  expect(changes()).toBe(1);
});

test('undo leaves guides alone that another computer has changed since', async () => {
  const { api, db, id } = await library();
  const other = (await api.guides.create({ title: 'Acme too' })).id;
  const { versions } = await api.replace.apply(QUERY, 'Zed', ALL, keysOf(await api.replace.find(QUERY, ALL)));
  // So does each change that comes in.
  await api.versions.create(id, 'Before cloud update');
  expect(await api.replace.undo(versions.map(({ versionId }) => versionId))).toBe(1);
  const titles = db.prepare('SELECT title FROM guides WHERE id IN (?, ?) ORDER BY title').pluck();
  expect(titles.all(id, other)).toEqual(['Acme too', 'Zed']);
});

test('a guide that cannot be written keeps all its texts, and pages hear of those before it', async () => {
  const { api, db, changes } = await library();
  await api.guides.create({ title: 'A guide to Acme' });
  const keys = keysOf(await api.replace.find(QUERY, ALL));
  db.exec(
    "CREATE TEMP TRIGGER full BEFORE UPDATE ON guides WHEN OLD.title = 'Acme' BEGIN SELECT RAISE(FAIL, 'disk full'); END",
  );
  changes();
  expect(() => api.replace.apply(QUERY, 'Zed', ALL, keys)).toThrow('disk full');
  expect(keysOf(await api.replace.find(QUERY, ALL))).toEqual(keys.slice(1));
  expect(changes()).toBe(1);
});
