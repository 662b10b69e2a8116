import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { BlurMark } from '@shared/annotations';
import type { Step } from '@shared/records';
import { beforeEach, expect, test, vi } from 'vitest';
import { GuideRepo } from '../db/guides';
import { hiddenOn, keepOn } from '../db/hidden';
import { testFolder } from '../db/testLibrary';
import { TestGuide, testGuide } from '../db/testSteps';
import { GuideFiles } from './files';
import { SharedSteps } from './sharedSteps';

let guide: TestGuide;
let files: GuideFiles;
let shared: SharedSteps;
let guides: GuideRepo;

beforeEach(() => {
  guide = testGuide('A B(C) D');
  guides = new GuideRepo(guide.db);
  files = new GuideFiles(testFolder());
  shared = new SharedSteps(guide.db, guides, guide.steps, files);
});

const linked = (id: string) => guide.steps.list(id).filter((step) => step.settings.sharedFrom);
const titles = (id: string) => guide.steps.list(id).map((step) => step.title);
const idsIn = (steps: Step[]) => steps.map((step) => step.id);
const insertionIn = (id: string) => linked(id)[0]!.settings.sharedFrom!.insertId;

const BLUR = { kind: 'blur', x: 1, y: 1, width: 50, height: 9, reason: 'manual' } as const;

/** A picture for the step, as a capture stores it. */
function picture(guideId: string, stepId: string): string {
  const file = `${crypto.randomUUID()}.png`;
  writeFileSync(join(files.ensureDir(guideId), file), 'pixels');
  guide.steps.setImage(stepId, file);
  return file;
}

test('a set takes the chosen steps, and a linked copy stands in their place', () => {
  const file = picture(guide.id, guide.find('C'));
  const set = shared.create(guide.id, guide.ids('CB'), ' Sign in ');
  expect(set).toMatchObject({ title: 'Sign in', settings: { reusable: true } });
  expect(titles(set.id)).toEqual(['B', 'C']);
  expect(linked(set.id)).toEqual([]);
  expect(guide.outline).toBe('A B(C) D');
  expect(linked(guide.id).map((step) => step.title)).toEqual(['B', 'C']);
  expect(guide.steps.listTrash(guide.id)).toEqual([]);
  expect([guide.id, set.id].map((id) => readdirSync(files.dirFor(id)))).toEqual([[file], [file]]);

  expect(shared.create(guide.id, [], ' ').title).toBe('Reusable steps');
  expect(() => shared.create(set.id, [linked(guide.id)[0]!.id], 'Set in a set')).toThrow();
  expect(guides.list({ reusable: true })).toHaveLength(2);
});

test('the values of placeholders go with the steps into the set and the guides that use it', () => {
  const placeholders = [{ key: 'Hotline', value: '0800 1' }];
  guides.update(guide.id, { settings: { placeholders } });
  guide.steps.update(guide.find('A'), { description: '<p>Call [[Hotline]]</p>' });
  const set = shared.create(guide.id, guide.ids('A'), 'Set');
  const other = new TestGuide(guide.db, 'X');
  shared.insert(set.id, other.id, null);
  expect([set.id, other.id].map((id) => guides.require(id).settings.placeholders)).toEqual([
    placeholders,
    placeholders,
  ]);
});

test('choices and links of other steps lead to the copy that took the place of their step', () => {
  const [b, c] = guide.ids('BC') as [string, string];
  const branches = [b, c, 'end'].map((target) => ({ id: target, label: '', target }));
  guide.steps.update(guide.find('A'), {
    description: `<p>See <a href="step:${c}">step 2.1</a></p>`,
    settings: { branches },
  });
  shared.create(guide.id, guide.ids('DBC'), 'Set');
  const { description, settings } = guide.steps.require(guide.find('A'));
  expect(settings.branches.map((branch) => branch.target)).toEqual([...guide.ids('BC'), 'end']);
  expect(description).toContain(`"step:${guide.find('C')}"`);
});

test('a step that is new in a set does not become that which went', () => {
  const set = shared.create(guide.id, guide.ids('AD'), 'Set');
  const copyOfD = guide.find('D');
  guide.steps.trash([guide.steps.list(set.id)[1]!.id]);
  guide.steps.create(set.id, { title: 'E' });
  shared.sync();
  expect(titles(guide.id)).toContain('E');
  expect(guide.steps.require(copyOfD)).toMatchObject({ title: 'D', deletedAt: expect.any(String) });
});

test('choices lead to the same step of a copy after its set has changed', () => {
  const set = shared.create(guide.id, guide.ids('B'), 'Set');
  const branches = [{ id: '1', label: '', target: guide.find('C') }];
  guide.steps.update(guide.find('A'), { settings: { branches } });
  const target = () => guide.steps.require(guide.find('A')).settings.branches[0]!.target;
  const [first, second] = guide.steps.list(set.id).map((step) => step.id) as [string, string];

  const added = guide.steps.create(set.id, { title: 'New' });
  guide.steps.move([added.id], { kind: 'before', id: first });
  shared.sync();
  expect([guide.outline, target()]).toEqual(['A New B(C) D', guide.find('C')]);
  guide.steps.update(second, { title: 'Z' });
  shared.sync();
  expect([guide.outline, target()]).toEqual(['A New B(Z) D', guide.find('Z')]);
  const twin = guide.steps.create(set.id, { title: 'Z' });
  guide.steps.move([twin.id], { kind: 'before', id: first });
  shared.sync();
  expect([guide.outline, guide.steps.require(target()).parentId]).toEqual([
    'A New Z B(Z) D',
    guide.find('B'),
  ]);
});

test.each([true, false])(
  'linked steps keep their places in guides that nobody edited (old copies: %s)',
  (isOld) => {
    const set = shared.create(guide.id, guide.ids('AD'), 'Set');
    const own = guide.steps.create(guide.id, { title: 'Own', after: guide.find('A') });
    // Earlier versions did not note the steps of the set.
    if (isOld) guide.db.exec("UPDATE steps SET settings = json_remove(settings, '$.sharedFrom.original')");
    const [a, d] = guide.steps.list(set.id).map(({ id }) => id) as [string, string];
    guide.steps.update(d, { title: 'X' });
    shared.sync();
    expect(guide.outline).toBe('B(C) A Own X');

    const [linkedA] = guide.ids('A');
    guide.steps.trash([linkedA!, own.id]);
    guide.steps.move(guide.ids('X'), { kind: 'before', id: guide.find('B') });
    guide.steps.restore([linkedA!]);
    expect(guide.outline).toBe('X B(C) A');
    guide.steps.update(a, { title: 'Y' });
    shared.sync();
    expect(guide.outline).toBe('X B(C) Y');
    guide.steps.move([d], { kind: 'before', id: a });
    guide.steps.move([a], { kind: 'before', id: d });
    guide.steps.create(set.id, { title: 'New', after: a });
    shared.sync();
    expect(guide.outline).toBe('X B(C) Y New');
  },
);

test('copies follow their set wherever it was inserted, with what was nested under them', () => {
  const set = shared.create(guide.id, guide.ids('B'), 'Set');
  const other = new TestGuide(guide.db, 'X Y');
  guides.update(other.id, { title: 'Zoom' });
  shared.insert(set.id, other.id, other.find('X'));
  shared.insert(set.id, other.id, null);
  expect(other.outline).toBe('X B(C) Y B(C)');
  expect(shared.usage(set.id)).toMatchObject([
    { guideId: guide.id, count: 1 },
    { guideId: other.id, count: 2 },
  ]);
  expect(shared.sync()).toBe(0);

  guide.steps.move(guide.ids('A'), { kind: 'inside', id: guide.find('C') });
  guide.steps.update(guide.steps.list(set.id)[1]!.id, { title: 'Z' });
  expect(shared.sync()).toBe(3);
  expect([guide.outline, other.outline]).toEqual(['B(Z(A)) D', 'X B(Z) Y B(Z)']);
  expect(shared.usage(set.id)).toMatchObject([{ count: 1 }, { count: 2 }]);
  expect(shared.sync()).toBe(0);

  // Undo can bring an old copy back while the set stays as it is.
  const before = guide.steps.snapshot(guide.id, { text: true });
  for (const state of before) if (state.settings.sharedFrom) state.settings.sharedFrom.stamp = 'old';
  for (const state of before) if (state.title === 'Z') state.title = 'Old';
  guide.steps.applySnapshot(guide.id, before);
  expect(shared.sync()).toBe(1);
  expect(guide.outline).toBe('B(Z(A)) D');
});

test('a copy whose set shows the same as before stays untouched', () => {
  picture(guide.id, guide.find('B'));
  const set = shared.create(guide.id, guide.ids('B'), 'Set');
  const { updatedAt } = guides.require(guide.id);
  guides.update(set.id, { title: 'Renamed' });
  expect(shared.sync()).toBe(0);
  expect(guides.require(guide.id).updatedAt).toBe(updatedAt);
  expect(linked(guide.id)[0]!.settings.sharedFrom!.stamp).toContain('Renamed');
});

test('a step that is deleted in its set and comes back is the same in its copies again', () => {
  const set = shared.create(guide.id, guide.ids('AD'), 'Set');
  const target = guide.find('D');
  guide.steps.update(guide.find('B'), { settings: { branches: [{ id: 'b', label: '', target }] } });
  const last = guide.steps.list(set.id)[1]!.id;
  guide.steps.update(last, { title: 'X' });
  shared.sync();
  const before = guide.steps.snapshot(set.id, { text: true });
  guide.steps.trash([last]);
  shared.sync();
  expect(guide.outline).toBe('B(C) A');
  guide.steps.applySnapshot(set.id, before);
  shared.sync();
  expect([guide.outline, guide.find('X')]).toEqual(['B(C) A X', target]);
});

test.each([
  ['a copy of their guide', () => guides.duplicate(guide.id).id],
  [
    'another guide',
    () => {
      const { id } = guides.create();
      guide.steps.importSteps(idsIn(guide.steps.list(guide.id)), id, null);
      return id;
    },
  ],
])('choices in %s lead to a step that is deleted in its set and comes back', (_, copy) => {
  const set = shared.create(guide.id, guide.ids('AD'), 'Set').id;
  const branches = [{ id: 'b', label: '', target: guide.find('D') }];
  guide.steps.update(guide.find('B'), { settings: { branches } });
  const copied = copy();
  const chosen = () => {
    const steps = guide.steps.list(copied);
    const [choice] = steps.flatMap(({ settings }) => settings.branches);
    return steps.find(({ id }) => id === choice!.target)?.title;
  };
  expect(chosen()).toBe('D');
  const last = guide.steps.list(set)[1]!.id;
  guide.steps.trash([last]);
  shared.sync();
  expect(chosen()).toBeUndefined();
  guide.steps.restore([last]);
  shared.sync();
  expect(chosen()).toBe('D');
});

test('steps that were captured anew take the place of the old ones', () => {
  const set = shared.create(guide.id, guide.ids('B'), 'Set');
  guide.steps.trash(guide.steps.list(set.id).map(({ id }) => id));
  shared.sync();
  guide.steps.create(set.id, { title: 'X' });
  shared.sync();
  expect(guide.outline).toBe('A X D');
});

test('a set that is emptied leaves its copies as they are, and goes on with them once it has steps again', () => {
  const set = shared.create(guide.id, guide.ids('BC'), 'Set');
  const ids = guide.ids('BC');
  const inSet = idsIn(guide.steps.list(set.id));
  picture(set.id, inSet[0]!);
  shared.sync();
  guide.steps.trash(inSet);
  shared.sync();
  expect(guide.outline).toBe('A B(C) D');
  guide.steps.restore(inSet);
  guide.steps.update(inSet[0]!, { title: 'New' });
  shared.sync();
  expect([guide.outline, guide.ids(['New', 'C'])]).toEqual(['A New(C) D', ids]);
});

test('reading the text of its screenshots is no change of a set', () => {
  const set = shared.create(guide.id, guide.ids('D'), 'Set');
  guide.steps.applyScan(guide.steps.list(set.id)[0]!.id, 'Save', [], []);
  expect(shared.sync()).toBe(0);
});

test('a copy whose set is gone stays as ordinary steps', () => {
  const set = shared.create(guide.id, guide.ids('B'), 'Set');
  guides.delete([set.id]);
  expect(shared.sync()).toBe(0);
  expect(guide.outline).toBe('A B(C) D');
  expect(linked(guide.id)).toEqual([]);
});

test('a copy that cannot be updated stays whole, holds up no other, and is tried again', () => {
  const [first, second] = ['A', 'D'].map((title) => shared.create(guide.id, guide.ids(title), title));
  const step = guide.steps.list(first!.id)[0]!.id;
  guide.steps.update(guide.steps.list(second!.id)[0]!.id, { title: 'New' });
  const file = picture(first!.id, step);
  const path = files.pathFor(first!.id, file);
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  files.removeFile(first!.id, file);
  mkdirSync(path);
  expect(shared.sync()).toBe(1);
  expect(guide.outline).toBe('A B(C) New');
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();

  files.removeGuide(first!.id);
  expect(shared.sync()).toBe(1);
  expect(linked(guide.id)[0]!.imagePath).toBe(file);
});

test('one insertion can be let go or taken out; the pictures of others stay', () => {
  const file = picture(guide.id, guide.find('B'));
  const set = shared.create(guide.id, guide.ids('B'), 'Set');
  const [copy] = guide.steps.duplicate([guide.find('B')]);
  expect(guide.outline).toBe('A B(C) B(C) D');
  guide.steps.move(guide.ids('D'), { kind: 'inside', id: guide.find('C') });

  const removed = shared.remove(guide.id, insertionIn(guide.id));
  expect(guide.outline).toBe('A D B(C)');
  expect(idsIn(guide.steps.listTrash(guide.id))).toEqual(removed);
  expect(readdirSync(files.dirFor(guide.id))).toEqual([file]);
  shared.unlink(guide.id, insertionIn(guide.id));
  expect(linked(guide.id)).toEqual([]);
  expect(guide.steps.require(copy!).title).toBe('B');
  expect(shared.usage(set.id)).toEqual([]);
});

test('a linked copy that is duplicated whole becomes one more copy', () => {
  const set = shared.create(guide.id, guide.ids('AD'), 'Set');
  guide.steps.duplicate(linked(guide.id).map((step) => step.id));
  expect(guide.outline).toBe('B(C) A A D D');
  expect(shared.usage(set.id)).toMatchObject([{ count: 2 }]);
});

test('a part of a linked copy is copied as ordinary steps', () => {
  const set = shared.create(guide.id, guide.ids('AD'), 'Set');
  const other = new TestGuide(guide.db, 'X');
  guide.steps.duplicate(guide.ids('D'));
  guide.steps.importSteps(guide.ids('A'), other.id, null);
  guide.steps.update(guide.steps.list(set.id)[0]!.id, { title: 'New' });
  shared.sync();
  expect([guide.outline, other.outline]).toEqual(['B(C) New D D', 'X A']);
  expect([linked(guide.id), linked(other.id)]).toMatchObject([{ length: 2 }, { length: 0 }]);
});

test('only a set can be inserted, and only into a guide', () => {
  const set = shared.create(guide.id, [], 'Set');
  expect(shared.insert(set.id, guide.id, null)).toEqual([]);
  expect(() => shared.insert(guide.id, set.id, null)).toThrow('These steps aren’t reusable');
  expect(() => shared.insert(set.id, set.id, null)).toThrow('can’t contain other reusable steps');
  expect(() => shared.insert(set.id, 'gone', null)).toThrow('Guide not found: gone');
  shared.create(guide.id, guide.ids('A'), 'Other');
  guide.steps.importSteps(guide.ids('A'), set.id, null);
  expect([titles(set.id), linked(set.id)]).toEqual([['A'], []]);
});

test('a copy hides what its set does, on earlier pictures too, and shows what that uncovers', () => {
  const set = shared.create(guide.id, guide.ids('B'), 'Set').id;
  const original = guide.steps.list(set)[0]!.id;
  const copy = guide.find('B');
  picture(set, original);
  const mark = (annotations: BlurMark[]) => {
    guide.steps.setImageEdits(original, { annotations, crop: null });
    shared.sync();
    return guide.steps.require(copy).annotations;
  };
  const blur = { ...BLUR, id: 'name' };
  const moved = { ...blur, x: 40 };
  for (const marks of [[blur], [moved], [], [blur]]) expect(mark(marks)).toEqual(marks);
  const earlier = guide.steps.snapshot(guide.id);
  picture(set, original);
  shared.sync();
  const on = hiddenOn(guide.db, original, earlier.find(({ id }) => id === copy)!.imagePath!)!;
  keepOn(guide.db, { ...on, blurs: [...on.blurs, { ...moved, id: 'since' }] });
  guides.touch(set);
  shared.sync();
  guide.steps.applySnapshot(guide.id, earlier);
  expect(guide.steps.require(copy).annotations).toHaveLength(2);
});
