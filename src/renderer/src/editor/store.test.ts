import type { Annotation } from '@shared/annotations';
import type { Step, StepState } from '@shared/records';
import { outlineOf, treeOf } from '@shared/testTree';
import { beforeEach, expect, test } from 'vitest';
import { useDialogStore } from '@/components/dialogs';
import { GuideRepo } from '../../../../src/main/db/guides';
import { StepRepo } from '../../../../src/main/db/steps';
import { VersionRepo } from '../../../../src/main/db/versions';
import { picture, type TestService } from '../../../../src/main/service/testService';
import { type LoadedPackage, packageFromDb } from '../../../../src/main/transfer/guidePackage';
import { Importer } from '../../../../src/main/transfer/importer';
import { realCore } from '../../../../test/support/realCore';
import { type Adding, addBlurs } from './addBlurs';
import { editorActions } from './commands';
import { stepById, useEditor } from './store';

let core: TestService;
let guideId: string;

const editor = () => useEditor.getState();
const outline = () => outlineOf(editor().steps, (id) => stepById(id)!.title);
const id = (title: string) => editor().steps.find((step) => step.title === title)!.id;
const ids = (titles: string) => [...titles].map(id);
const labels = () => editor().undoStack.map((entry) => entry.label);
const lastToast = () => useDialogStore.getState().toasts.at(-1)?.message;

/** A guide whose steps are titled with the letters of the outline. */
async function guideOf(text: string): Promise<string> {
  const guide = await api.guides.create({ title: 'Guide' });
  const made = new Map<string, string>();
  for (const item of treeOf(text)) {
    const parentId = item.parentId && made.get(item.parentId);
    made.set(item.id, (await api.steps.create(guide.id, { title: item.id, parentId })).id);
  }
  return guide.id;
}

beforeEach(async () => {
  core = realCore();
  useEditor.setState(useEditor.getInitialState(), true);
  guideId = await guideOf('A B(C) D');
  await editor().open(guideId);
});

test('undo takes back the change it names and nothing that came since', async () => {
  await editorActions.rearrange('down', ids('A'));
  await editorActions.move(ids('D'), { kind: 'inside', id: id('B') });
  expect(outline()).toBe('B(C D) A');

  await api.steps.update(id('A'), { title: 'Open settings' });
  await api.steps.create(guideId, { title: 'X', after: id('B') });
  await api.steps.create(guideId, { title: 'Y', after: id('C') });
  await api.steps.create(guideId, { title: 'Z' });
  await editor().reload();
  expect(outline()).toBe('B(C Y D) X Open settings Z');

  await editor().undo();
  expect(lastToast()).toBe('Undid: Move 1 step');
  expect(outline()).toBe('B(C Y) X Open settings D Z');
  await editor().undo();
  expect(outline()).toBe('Open settings B(C Y) X D Z');
  expect(lastToast()).toBe('Undid: Move down');
  await editor().redo();
  await editor().redo();
  expect(outline()).toBe('B(C Y D) X Open settings Z');
  expect(lastToast()).toBe('Redid: Move 1 step');
  expect(labels()).toEqual(['Move down', 'Move 1 step']);
});

test('undo and redo never revert what was typed into a callout', async () => {
  const step = stepById(id('A'))!;
  const callout = () => stepById(step.id)!.settings.textBlocks[0]?.title;
  await editorActions.addCallout(step.id, 'info');
  await editorActions.toggleSkip(ids('D'));
  await editorActions.updateCallouts(step, ([block]) => [{ ...block!, title: 'Mind the gap' }]);
  await editor().undo();
  expect(callout()).toBe('Mind the gap');
  await editor().undo();
  expect(callout()).toBeUndefined();
  await editor().redo();
  expect(callout()).toBe('Mind the gap');
  await editorActions.updateCallouts(step, ([block]) => [{ ...block!, title: 'Mind the step' }]);
  await editor().redo();
  expect(callout()).toBe('Mind the step');

  await editorActions.updateCallouts(
    step,
    ([block]) => [{ ...block!, type: 'error' }],
    'Change callout type',
  );
  await editorActions.updateCallouts(step, ([block]) => [{ ...block!, description: 'Typed' }]);
  await editor().undo();
  expect(stepById(step.id)!.settings.textBlocks).toMatchObject([{ type: 'info', description: 'Typed' }]);
});

test('typed text that a change follows at once has its own undo', async () => {
  const step = stepById(id('A'))!;
  const altText = () => stepById(step.id)!.settings.altText;
  await Promise.all([editorActions.setAltText(step, 'A form'), editorActions.toggleSkip([step.id])]);
  expect(labels()).toEqual(['Alt text', 'Skip in export']);
  await editor().undo();
  expect(altText()).toBe('A form');
  await editor().undo();
  expect(altText()).toBe('');
});

test('secrets that a scan hid meanwhile stay hidden, and a newer screenshot stays', async () => {
  core.given.screenshot = picture(1);
  core.screen.text = 'Write to sam@example.com';
  await editorActions.addImageBytes([picture()], 'end');
  const added = editor().steps.at(-1)!.id;
  await api.steps.scan([added]);
  await editor().undo();
  expect(stepById(added)).toBeUndefined();
  await editor().redo();
  expect(stepById(added)?.annotations).toHaveLength(1);

  await editorActions.clearBlurs([added]);
  await editor().undo();
  expect(stepById(added)?.annotations).toHaveLength(1);
  await editor().redo();
  expect(stepById(added)?.annotations).toHaveLength(0);

  const { imagePath } = (await api.steps.replaceImage(added, picture(2)))!;
  await editor().undo();
  expect(stepById(added)?.imagePath).toBe(imagePath);
});

test('blurs and steps that come while a change runs are no part of it', async () => {
  core.screen.text = 'Write to sam@example.com';
  const [first, second, third] = await api.steps.addImages(
    guideId,
    [picture(1), picture(2), picture(3)],
    null,
  );
  const blurs = () => [first, second, third].map((step) => stepById(step!.id)?.annotations.length);
  await editor().mutate('Add screenshot', () => core.scan.scan(first!.id, true));
  await editor().undo();
  expect(blurs()).toEqual([1, 0, 0]);

  const { scan } = core.api.steps;
  core.api.steps.scan = async (chosen) => {
    await api.steps.create(guideId, { title: 'Captured' });
    await core.scan.scan(third!.id, true);
    return scan(chosen);
  };
  await editorActions.scan([second!.id]);
  expect(blurs()).toEqual([1, 1, 1]);
  await editor().undo();
  expect(blurs()).toEqual([1, 0, 1]);
  expect(outline()).toContain('Captured');
});

test('what is hidden while a search runs stays when that is undone', async () => {
  core.screen.text = 'Sam Smith';
  const steps = await api.steps.addImages(guideId, [picture(1), picture(2)], null);
  const ids = steps.map((step) => step.id);
  const hide =
    (text: string) =>
    ({ search }: Pick<Adding, 'search'>) =>
      api.steps.redactText(ids, text, { search });
  await addBlurs('Hide text', guideId, ids, 'searched', async (adding) => {
    await addBlurs('Hide text', guideId, ids, 'searched', hide('Sam'));
    return hide('Smith')(adding);
  });
  await editor().reload();
  const blurs = () => ids.map((id) => stepById(id)?.annotations.length);
  expect(blurs()).toEqual([2, 2]);
  await editor().undo();
  expect(blurs()).toEqual([1, 1]);
  await editor().undo();
  expect(blurs()).toEqual([0, 0]);
});

test('undo takes back what a scan hid before it failed at another picture', async () => {
  const [damaged, other] = await api.steps.addImages(guideId, [picture(1), picture(2)], null);
  await editor().reload();
  Object.assign(core.screen, { text: 'sam@example.com', damaged: damaged!.imagePath });
  await editorActions.scan([damaged!.id, other!.id]);
  const marks = () => stepById(other!.id)?.annotations;
  expect(marks()).toHaveLength(1);
  await editor().undo();
  expect(marks()).toHaveLength(0);
});

test('a blur that is enlarged elsewhere while a change runs stays so when that is undone', async () => {
  const [step] = await api.steps.addImages(guideId, [picture(1)], null);
  const blur = { kind: 'blur', id: 'b', x: 0, y: 0, width: 9, height: 9, reason: 'manual' } as const;
  const show = (annotations: Annotation[]) => api.steps.setImageEdits(step!.id, { annotations, crop: null });
  await show([blur]);
  await editor().mutate('Add screenshot', () => show([{ ...blur, width: 90 }]));
  await editor().undo();
  expect(stepById(step!.id)?.annotations).toEqual([{ ...blur, width: 90 }]);
});

test('a second change is refused while one runs; undo and typed text are not', async () => {
  await editorActions.rearrange('down', ids('A'));
  await editorActions.addBranch(id('A')).catch(() => {});
  let finish = () => {};
  const running = editor().mutate('Slow', async () => {
    await new Promise<void>((resolve) => {
      finish = resolve;
    });
    await api.steps.updateMany(ids('D'), { skipped: true });
  });
  expect(editor().busy).toBe(true);
  expect(await editor().mutate('Refused', () => 1)).toBeUndefined();
  await editorActions.setBranches(stepById(id('A'))!, (branches) =>
    branches.map((branch) => ({ ...branch, label: 'it rains' })),
  );
  const undone = Promise.all([editor().undo(), editor().undo(), editor().undo(), editor().undo()]);
  finish();
  await Promise.all([running, undone]);
  expect(editor()).toMatchObject({ busy: false, undoStack: [] });
  expect(editor().redoStack.map((entry) => entry.label)).toEqual(['Slow', 'Add choice', 'Move down']);
  expect(outline()).toBe('A B(C) D');

  await editor().redo();
  await editor().redo();
  await editor().redo();
  expect(stepById(id('D'))?.skipped).toBe(true);
});

test('a change that ends after another guide was opened leaves that guide alone', async () => {
  const other = await guideOf('X Y');
  const first = stepById(id('A'))!;
  let finish = () => {};
  const running = editor().mutate(
    'Slow',
    () =>
      new Promise<void>((resolve) => {
        finish = resolve;
      }),
  );
  await editor().open(other);
  expect(editor().busy).toBe(false);
  await editorActions.rearrange('down', ids('X'));
  await editorActions.setAltText(first, 'A form');
  finish();
  await running;
  expect(labels()).toEqual(['Move down']);
  expect(outline()).toBe('Y X');
  await editor().open(guideId);
  expect(stepById(first.id)?.settings.altText).toBe('A form');
  expect(editor().undoStack).toEqual([]);
});

test('a failed change is told, leaves no entry and shows what the library holds', async () => {
  const result = await editor().mutate('Half done', async () => {
    await api.steps.trash(ids('A'));
    throw new Error('Your disk is full.');
  });
  expect(result).toBeUndefined();
  expect(lastToast()).toBe('Your disk is full.');
  expect(labels()).toEqual([]);
  expect(outline()).toBe('B(C) D');
  expect(await editorActions.paste('end')).toBeUndefined();
  expect(labels()).toEqual(['Paste image']);
  await expect(editorActions.setAltText({ id: id('B'), guideId: 'gone' }, 'x')).resolves.toBeUndefined();
});

test('undoing the making of a reusable set leaves the steps; a copy that is taken out comes back', async () => {
  const set = await editor().mutate('Make', () => api.shared.create(guideId, ids('B'), 'Set'), {
    undoTo: (state) => ({ ...state, settings: { ...state.settings, sharedFrom: null } }),
  });
  expect(stepById(id('B'))?.settings.sharedFrom?.guideId).toBe(set!.id);
  await editor().undo();
  expect(outline()).toBe('A B(C) D');
  expect(stepById(id('B'))?.settings.sharedFrom).toBeNull();

  await editorActions.insertShared(set!.id, { before: id('A') });
  expect(outline()).toBe('B(C) A B(C) D');
  expect(editor().selected).toEqual([editor().flat[0]!.id]);
  const { insertId } = stepById(editor().selected[0])!.settings.sharedFrom!;
  await api.steps.update((await api.steps.list(set!.id))[0]!.id, { title: 'Z' });
  await expect
    .poll(async () => (await api.steps.list(guideId)).some((step) => step.title === 'Z'))
    .toBe(true);
  await editor().undo();
  expect(outline(), 'the copy goes, though it has new steps since its update').toBe('A B(C) D');
  await editor().redo();
  expect(outline()).toContain('Z(C)');
  await editorActions.toggleSkip(ids('A'));
  await editorActions.removeShared(insertId);
  expect(outline()).toBe('A B(C) D');
  expect(lastToast()).toBe('Moved 2 steps to deleted steps. Ctrl+Z to undo.');
  await editor().undo();
  expect(outline()).toContain('Z(C)');
  expect(stepById(id('Z'))?.settings.sharedFrom?.insertId).toBe(insertId);
});

test('steps that somebody changed since they were ordinary ones are not linked again', async () => {
  const make = editorActions.makeReusable(ids('AD'));
  useDialogStore.getState().dialog!.resolve('Set' as never);
  await make;
  const links = () => editor().steps.flatMap(({ settings }) => settings.sharedFrom?.insertId ?? []);
  const copy = links();
  await editorActions.unlinkShared(copy[0]!);
  await editor().undo();
  expect(links()).toEqual(copy);
  await editor().undo();
  expect(links()).toEqual([]);
  await editor().redo();
  await editor().redo();
  expect([links(), labels()]).toEqual([[], ['Make steps reusable', 'Unlink reusable steps']]);

  await api.steps.update(id('D'), { title: 'My own' });
  for (const travel of [editor().undo, editor().undo, editor().redo, editor().redo]) {
    await editor().reload();
    await travel();
    expect(links()).toEqual([]);
  }
  expect(outline()).toBe('B(C) A My own');
});

test.each([
  ['another step', () => editorActions.toggleSkip(ids('A')), ['Alt text', 'Skip in export']],
  ['that step', () => editorActions.toggleSkip(ids('D')), ['Alt text']],
  ['its place', () => editorActions.rearrange('up', ids('D')), ['Alt text']],
  ['a step before it', () => editorActions.trash(ids('A')), ['Alt text', 'Delete 1 step']],
  ['that step and another', () => editorActions.trash(ids('AD')), ['Alt text', 'Delete 2 steps']],
])('a step deleted for good takes only its own changes out of the history: %s', async (_, change, left) => {
  const gone = ids('D');
  await editorActions.setAltText(stepById(id('B'))!, 'A form');
  await change();
  await api.steps.trash(gone);
  await api.steps.purge(gone);
  await editor().reload();
  expect(labels()).toEqual(left);
  await editor().undo();
  expect(lastToast()).toBe(`Undid: ${left.at(-1)}`);
});

test('what a restored version has taken back already is not offered', async () => {
  const version = await api.versions.create(guideId, 'Saved');
  await editorActions.trash(ids('AD'));
  await editorActions.setStatus('done', ids('B'));
  await api.versions.restore(version.id);
  await editor().reload();
  expect(labels()).toEqual([]);
  await editor().undo();
  expect(outline()).toBe('A B(C) D');
});

test('a change that is seen half-done takes no older one out of the history', async () => {
  const [step] = ids('A');
  await editorActions.setStatus('done', [step!]);
  await editor().mutate('Slow', async () => {
    await api.steps.updateMany([step!], { status: 'todo' });
    await editor().reload();
  });
  await editor().undo();
  expect(stepById(step)?.status).toBe('done');
  await editor().undo();
  expect(stepById(step)?.status).toBe('none');
});

test('words that were replaced stay replaced', async () => {
  const step = (await api.steps.addImages(guideId, [picture(1)], null))[0]!;
  const mark = { kind: 'text', id: 'a', x: 0, y: 0, text: 'Press Save' } as Annotation;
  await api.steps.setImageEdits(step.id, { annotations: [mark], crop: null });
  await editor().reload();
  await editorActions.setAltText(step, 'The Save button');
  await editorActions.toggleSkip([step.id]);
  const query = { find: 'Save', matchCase: true, wholeWord: true };
  const { guides } = await api.replace.find(query, { kind: 'all' });
  const keys = guides.flatMap((guide) => guide.matches.map((match) => match.key));
  await api.replace.apply(query, 'Store', { kind: 'all' }, keys);
  await editor().undo();
  expect(stepById(step.id)).toMatchObject({
    skipped: false,
    annotations: [{ text: 'Press Store' }],
    settings: { altText: 'The Store button' },
  });
  expect(labels(), 'the text that was typed is no longer there to take back').toEqual([]);
});

test('a deleted step returns to its place, whatever was undone meanwhile', async () => {
  const deleted = ids('A');
  await editorActions.trash(deleted);
  await editorActions.trash(ids('D'));
  await editor().undo();
  await editor().redo();
  await editor().undo();
  await editorActions.restore(deleted);
  expect(outline()).toBe('A B(C) D');
});

test('a deleted step returns behind a linked copy that has grown since', async () => {
  const set = await api.shared.create(guideId, ids('B'), 'Set');
  await editor().reload();
  await editorActions.trash(ids('D'));
  await api.steps.create(set.id, { title: 'E' });
  await expect.poll(async () => (await api.steps.list(guideId)).length).toBe(4);
  await editor().undo();
  expect(outline()).toBe('A B(C) E D');
});

test('undoing the return of one linked step does not take its whole copy along', async () => {
  const set = await api.shared.create(guideId, ids('AD'), 'Set');
  const refreshed = async (change: () => Promise<unknown>) => {
    await change();
    const stamps = async () =>
      (await api.steps.list(guideId)).map(({ settings }) => settings.sharedFrom?.stamp ?? 'Other');
    await expect.poll(stamps).toEqual(Array(4).fill(expect.stringContaining('Other')));
    await editor().reload();
  };
  await editor().reload();
  await api.steps.trash(ids('D'));
  await editor().reload();
  await editorActions.restore([editor().trash[0]!.id]);
  await refreshed(() => api.guides.update(set.id, { title: 'Other' }));
  await editor().undo();
  expect(outline()).toBe('B(C) A');
});

test('undo leaves new steps in place and choices whole after a linked copy was updated', async () => {
  const set = await api.shared.create(guideId, ids('B'), 'Set');
  await editor().reload();
  const branches = [{ id: 'x', label: '', target: id('C') }];
  await api.steps.update(id('A'), { settings: { branches } });
  await editorActions.setStatus('done', ids('A'));
  const added = await api.steps.create(guideId, { title: 'X' });
  await api.steps.move([added.id], { kind: 'before', id: id('A') });
  const description = '<p>New</p>';
  await api.steps.update((await api.steps.list(set.id))[0]!.id, { description });
  await expect.poll(() => api.steps.list(guideId)).toContainEqual(expect.objectContaining({ description }));
  await editor().undo();
  expect(outline()).toBe('X A B(C) D');
  expect(stepById(id('A'))?.settings.branches).toMatchObject([{ target: id('C') }]);
});

test('what was done before a sync can be undone, and what it brought stays', async () => {
  const { db, files } = core;
  const versions = new VersionRepo(db, new GuideRepo(db), new StepRepo(db));
  await editorActions.trash(ids('D'));
  await editorActions.toggleSkip(ids('A'));
  const pkg = packageFromDb(db, guideId);
  const description = '<p>From elsewhere</p>';
  for (const step of pkg.steps) step.description = description;
  const loaded: LoadedPackage = { key: '', source: 'dovra', file: '', pkg, image: async () => null };
  await new Importer(db, files, versions).bringIn(loaded, 'revision', { into: guideId });
  await editor().reload();

  await editor().undo();
  expect(lastToast()).toBe('Undid: Skip in export');
  await editor().undo();
  expect(lastToast()).toBe('Undid: Delete 1 step');
  expect([outline(), labels()]).toEqual(['A B(C) D', []]);
  expect(stepById(id('A'))).toMatchObject({ skipped: false, description });
  await editor().redo();
  expect(outline()).toBe('A B(C)');
});

test('the history holds the newest 100 changes and drops what was undone after a new one', async () => {
  const state = (place: number) => [{ id: 'x', orderIndex: place } as StepState];
  for (let place = 0; place <= 100; place++) editor().record(`${place}`, state(place), state(place + 1));
  expect(labels()).toHaveLength(100);
  expect(labels()[0]).toBe('1');
  useEditor.setState({ redoStack: editor().undoStack });
  editor().record('same', state(1), state(1));
  expect(editor().redoStack).toHaveLength(100);
  editor().record('new', state(1), state(2));
  expect(editor().redoStack).toEqual([]);
});

test('a reload keeps what did not change and forgets steps that are gone', async () => {
  const before = editor();
  await editor().reload();
  expect(editor().steps).toBe(before.steps);
  expect(editor().flat).toBe(before.flat);

  editor().setSelected(ids('AD'));
  editor().setActive(id('D'));
  const [a] = editor().steps;
  await api.steps.trash(ids('D'));
  await api.steps.update(id('B'), { title: 'Z' });
  await editor().reload();
  expect(editor().steps[0]).toBe(a);
  expect(editor()).toMatchObject({ selected: ids('A'), active: null });
  expect(outline()).toBe('A Z(C)');

  await api.guides.delete([guideId]);
  await editor().reload();
  expect(editor().guide).toBeNull();
});

test('an answer that was overtaken by a newer one is not shown', async () => {
  const { list } = core.api.steps;
  let arrive = (_: Step[]) => {};
  const late = new Promise<Step[]>((resolve) => {
    arrive = resolve;
  });
  core.api.steps.list = () => late;
  const overtaken = editor().open(guideId);
  core.api.steps.list = list;
  const old = await api.steps.list(guideId);
  await api.steps.trash(ids('D'));
  await editor().reload();
  arrive(old);
  await overtaken;
  expect(outline()).toBe('A B(C)');
});

test('steps are selected one by one, by turns and as a stretch of the outline', () => {
  const selected = () =>
    editor()
      .selected.map((each) => stepById(each)?.title)
      .join('');
  editor().select(id('C'), 'range');
  expect(selected()).toBe('C');
  editor().select(id('A'), 'range');
  expect(selected()).toBe('ABC');
  editor().select(id('D'), 'toggle');
  editor().select(id('B'), 'toggle');
  expect(selected()).toBe('ACD');
  editor().select(id('C'), 'range');
  expect(selected()).toBe('BC');
  useEditor.setState({ anchor: 'gone' });
  editor().select(id('D'), 'range');
  expect(selected()).toBe('D');
});
