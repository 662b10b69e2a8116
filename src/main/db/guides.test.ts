import { defaultGuideSettings } from '@shared/defaults';
import type { GuideListQuery } from '@shared/library';
import { beforeEach, describe, expect, it } from 'vitest';
import type { Db } from './database';
import { GuideRepo } from './guides';
import { testLibrary } from './testLibrary';

let db: Db;
let guides: GuideRepo;

beforeEach(() => {
  ({ db } = testLibrary());
  guides = new GuideRepo(db);
  db.exec(`INSERT INTO folders (id, title, parent_id, created_at, updated_at)
    VALUES ('top', 'Top', NULL, '', ''), ('sub', 'Sub', 'top', '', '')`);
});

const titles = (query?: GuideListQuery) => guides.list(query).map((guide) => guide.title);

function addStep(id: string, guideId: string, values: Record<string, unknown> = {}): void {
  const row = { id, guide_id: guideId, order_index: 0, created_at: '', updated_at: '', ...values };
  const columns = Object.keys(row);
  db.prepare(`INSERT INTO steps (${columns}) VALUES (${columns.map((column) => `@${column}`)})`).run(row);
}

describe('list', () => {
  it('gives the latest change first, with the count of live steps', () => {
    const first = guides.create({ title: 'First' });
    guides.create({ title: 'Second' });
    addStep('s1', first.id);
    addStep('s2', first.id, { deleted_at: 'then' });
    guides.touch(first.id);
    expect(guides.list().map(({ title, stepCount }) => [title, stepCount])).toEqual([
      ['First', 1],
      ['Second', 0],
    ]);
    addStep('s3', first.id);
    guides.touch(first.id);
    expect(guides.list()[0]).toMatchObject({ title: 'First', stepCount: 2 });
  });

  it('filters by every part of the query', () => {
    const a = guides.create({ title: 'A', folderId: 'top' });
    const b = guides.create({ title: 'B', folderId: 'sub' });
    const c = guides.create({ title: 'C' });
    const set = guides.create({ title: 'Set' });
    const approval = { ...defaultGuideSettings.approval, status: 'review' as const };
    guides.setFavorite([a.id], true);
    guides.setTags([b.id], { add: ['HR'] });
    guides.update(b.id, { settings: { approval } });
    guides.update(set.id, { settings: { approval, reusable: true } });
    guides.update(c.id, {
      settings: { review: { everyDays: 30, lastReviewed: '2020-01-01T00:00:00.000Z' } },
    });

    const cases: [GuideListQuery, string[]][] = [
      [{}, ['A', 'B', 'C']],
      [{ folderId: 'all' }, ['A', 'B', 'C']],
      [{ folderId: 'top' }, ['A']],
      [{ folderId: null }, ['C']],
      [{ favoritesOnly: true }, ['A']],
      [{ tag: 'HR' }, ['B']],
      [{ tag: 'hr' }, []],
      [{ awaitingApproval: true }, ['B']],
      [{ awaitingApproval: true, reusable: true }, ['Set']],
      [{ reviewDue: true }, ['C']],
      [{ ids: [a.id, set.id, 'gone'] }, ['A', 'Set']],
      [{ reviewDue: true, folderId: 'top' }, []],
    ];
    for (const [query, expected] of cases) {
      expect(titles({ ...query, sortBy: 'title', sortDir: 'asc' }), JSON.stringify(query)).toEqual(expected);
    }
  });

  it('finds texts literally, in any case and with any accents', () => {
    for (const title of ['Save 50% now', 'Save 500 now', 'Écran', 'a_b']) guides.create({ title });
    const tagged = guides.create({ title: 'Tagged' });
    guides.setTags([tagged.id], { add: ['Payroll'] });
    guides.update(tagged.id, { description: '<p>All about wages</p>' });
    const cases: [string, string[]][] = [
      [' 50% ', ['Save 50% now']],
      ['SAVE', ['Save 50% now', 'Save 500 now']],
      ['écran', ['Écran']],
      ['ECRAN', ['Écran']],
      ['_', ['a_b']],
      ['payroll', ['Tagged']],
      ['WAGES', ['Tagged']],
      ['x'.repeat(100_000), []],
    ];
    for (const [search, expected] of cases) {
      expect(titles({ search, sortBy: 'createdAt', sortDir: 'asc' }), search.slice(0, 20)).toEqual(expected);
    }
  });

  it('sorts titles of any case together, equal ones by id in both directions', () => {
    const apples = [guides.create({ title: 'apple' }), guides.create({ title: 'Apple' })];
    const byId = apples.map((guide) => guide.id).sort();
    const banana = guides.create({ title: 'Banana' }).id;
    const ids = (query: GuideListQuery) => guides.list(query).map((guide) => guide.id);
    expect(ids({ sortBy: 'title', sortDir: 'asc' })).toEqual([...byId, banana]);
    expect(ids({ sortBy: 'title', sortDir: 'desc' })).toEqual([banana, ...byId]);
  });

  it('shows every guide, whatever a row holds', () => {
    const hostile = ['not JSON', '[1]', '"x"', 'null', '{"reusable":1,"approval":3}', Buffer.from([0xff])];
    for (const value of hostile) {
      const { id } = guides.create();
      db.prepare('UPDATE guides SET settings = ?, tags = ?, title = ? WHERE id = ?').run(
        value,
        value,
        value,
        id,
      );
    }
    const sound = guides.create({ title: 'Sound' });
    guides.setTags([sound.id], { add: ['HR'] });
    expect(guides.list({ sortBy: 'title' })).toHaveLength(hostile.length + 1);
    expect(titles({ tag: 'HR' })).toEqual(['Sound']);
    expect(titles({ awaitingApproval: true, reviewDue: true, reusable: true, search: 'x' })).toEqual([]);
    expect(guides.allTags()).toEqual([{ tag: 'HR', count: 1 }]);
  });
});

describe('changing guides', () => {
  it('lays a patch over the guide', () => {
    const guide = guides.create({ title: '  Setup ', folderId: 'top' });
    expect(guide).toMatchObject({ title: 'Setup', folderId: 'top', settings: defaultGuideSettings });
    guides.update(guide.id, { settings: { aiInstructions: 'Be brief', sop: { owner: 'Ann' } } });
    const settings = { keepOffSites: true, sop: { docNumber: '7' } };
    const changed = guides.update(guide.id, { title: ' ', settings });
    expect(changed).toMatchObject({ title: 'Untitled', folderId: 'top' });
    expect(changed.settings).toEqual({
      ...defaultGuideSettings,
      aiInstructions: 'Be brief',
      keepOffSites: true,
      sop: { ...defaultGuideSettings.sop, owner: 'Ann', docNumber: '7' },
    });
    expect(changed.updatedAt > guide.updatedAt).toBe(true);
    expect(() => guides.update('none', {})).toThrow('Guide not found: none');
  });

  it('cleans tags, keeps the first spelling and lets removal win', () => {
    const { id } = guides.create();
    const tagsAfter = (change: Parameters<GuideRepo['setTags']>[1]) => {
      guides.setTags(['none', id], change);
      return guides.require(id).tags;
    };
    expect(tagsAfter({ add: ['  Onboarding   team\t', 'onboarding team', ' '] })).toEqual([
      'Onboarding team',
    ]);
    expect(tagsAfter({ add: ['HR', 'x'.repeat(50)], remove: ['ONBOARDING team'] })).toEqual([
      'HR',
      'x'.repeat(40),
    ]);
    expect(tagsAfter({ add: ['New'], remove: ['new', 'x'.repeat(50)] })).toEqual(['HR']);
    expect(tagsAfter({ add: [`${'y'.repeat(39)}😀`], remove: ['hr'] })).toEqual(['y'.repeat(39)]);
  });

  it('counts the tags of all guides by their exact text', () => {
    const [a, b, c] = [guides.create(), guides.create(), guides.create()];
    guides.setTags([a.id, b.id], { add: ['HR', 'Ärzte', 'apps'] });
    guides.setTags([c.id], { add: ['hr'] });
    expect(guides.allTags()).toEqual([
      { tag: 'apps', count: 2 },
      { tag: 'HR', count: 2 },
      { tag: 'hr', count: 1 },
      { tag: 'Ärzte', count: 2 },
    ]);
  });

  it('marks favourites and moves guides without touching their change time', () => {
    const guide = guides.create();
    guides.setFavorite([guide.id, 'none'], true);
    guides.move([guide.id], 'sub');
    expect(guides.require(guide.id)).toEqual({ ...guide, isFavorite: true, folderId: 'sub' });
    expect(() => guides.move([guide.id], 'none')).toThrow('Folder not found: none');
    guides.move([guide.id], null);
    expect(guides.require(guide.id).folderId).toBeNull();
  });

  it('deletes only the guides asked for', () => {
    const [a] = [guides.create({ title: 'A' }), guides.create({ title: 'B' })];
    guides.delete([]);
    guides.delete([a.id, 'none']);
    expect(titles()).toEqual(['B']);
  });
});

describe('duplicate', () => {
  it('copies live steps with their nesting, links and choices, but not what belongs to the first guide alone', () => {
    const { id } = guides.create({ title: 'Setup', folderId: 'top' });
    guides.setTags([id], { add: ['HR'] });
    guides.setFavorite([id], true);
    const link = (step: unknown) => `<p><a href="step:${step}">There</a></p>`;
    guides.update(id, {
      description: link('parent'),
      settings: {
        aiInstructions: 'Be brief',
        approval: { ...defaultGuideSettings.approval, status: 'approved' },
        published: { notion: { id: 'page', url: 'https://example.com', at: '', title: 'Setup' } },
        importedFrom: 'dovra:1',
      },
    });
    const choices = ['child', 'end', 'trashed'].map((target) => ({ id: target, label: target, target }));
    addStep('parent', id, { order_index: 1, settings: JSON.stringify({ branches: choices }) });
    const details = { title: 'Child', description: link('child'), image_path: 'x.png', ocr_text: 'seen' };
    addStep('child', id, { parent_id: 'parent', ...details });
    addStep('trashed', id, { order_index: 2, deleted_at: 'then' });
    addStep('orphan', id, { order_index: 3, parent_id: 'trashed', ocr_words: '[]' });

    const copy = guides.duplicate(id);
    expect(copy).toMatchObject({ title: 'Copy of Setup', folderId: 'top', tags: ['HR'], isFavorite: false });
    expect(copy.settings).toEqual({ ...defaultGuideSettings, aiInstructions: 'Be brief' });

    const steps = db
      .prepare('SELECT * FROM steps WHERE guide_id = ? ORDER BY order_index')
      .all(copy.id) as Record<string, unknown>[];
    const [child, parent, orphan] = steps;
    expect(steps).toHaveLength(3);
    expect(child).toMatchObject({ ...details, parent_id: parent?.id, description: link(child?.id) });
    expect(copy.description).toBe(link(parent?.id));
    expect(orphan).toMatchObject({ parent_id: null, ocr_words: '[]' });
    const targets = JSON.parse(parent?.settings as string).branches.map(
      (branch: { target: string }) => branch.target,
    );
    expect(targets).toEqual([child?.id, 'end', 'trashed']);
  });
});
