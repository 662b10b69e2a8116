import { beforeEach, expect, test, vi } from 'vitest';
import { addMarks } from '@/annotate/actions/marks';
import { annotate } from '@/annotate/store';
import { useDialogStore } from '@/components/dialogs';
import { picture, type TestService } from '../../../../src/main/service/testService';
import { realCore } from '../../../../test/support/realCore';
import { editorActions } from './commands';
import { insertPoint } from './insertionPoint';
import { editorCommands } from './paletteCommands';
import { shortcutFor } from './shortcuts';
import { sendWaitingSettings } from './stepSettings';
import { useEditor } from './store';
import { isStrayTyping } from './strayTyping';

let core: TestService;

const editor = () => useEditor.getState();
const titles = () =>
  editor().flat.map(({ id }) => editor().steps.find((step) => step.id === id)?.title || '-');
const undoLabel = () => editor().undoStack.at(-1)?.label;

function select(...places: number[]): string[] {
  const ids = places.map((place) => editor().flat[place]!.id);
  editor().setSelected(ids);
  return ids;
}

/** What is told while this runs. */
async function toasts(work: () => unknown): Promise<string[]> {
  useDialogStore.setState({ toasts: [] });
  await work();
  return useDialogStore.getState().toasts.map((toast) => toast.message);
}

beforeEach(async () => {
  core = realCore();
  useEditor.setState(useEditor.getInitialState(), true);
  const { id } = await api.guides.create({ title: 'Guide' });
  for (const title of ['A', 'B', 'C']) await api.steps.create(id, { title });
  await editor().open(id);
});

test('new steps go where they were asked for, in their order', async () => {
  const [a, b] = editor().flat.map((item) => item.id) as [string, string];
  await editorActions.addStep({ before: b });
  expect(titles()).toEqual(['A', '-', 'B', 'C']);
  expect(editor().selected).toEqual([editor().flat[1]!.id]);
  await editorActions.addStep({ after: a }, true);
  expect(editor().flat.map((item) => item.number)).toEqual(['1', '', '2', '3', '4']);
  expect(undoLabel()).toBe('Add content block');

  core.given.picked = [picture(1), picture(2)];
  expect(await toasts(() => editorActions.addImagesFromFiles({ before: a }))).toEqual(['Added 2 steps']);
  expect(titles()).toEqual(['-', '-', 'A', '-', '-', 'B', 'C']);
  const files = editor()
    .steps.slice(0, 2)
    .map((step) => step.imagePath);
  await editor().undo();
  await editorActions.addImageBytes([picture(1)], 'end');
  expect(editor().steps.at(-1)?.imagePath).toBeTruthy();
  expect(new Set(files).size).toBe(2);
});

test('pictures added one after another keep their order', async () => {
  core.given.clipboard = picture(1);
  editor().setActive(editor().flat[0]!.id);
  await editorActions.paste(insertPoint());
  const [, first] = editor().flat;
  await editorActions.paste(insertPoint());
  expect(titles()).toEqual(['A', '-', '-', 'B', 'C']);
  expect(editor().flat[1]!.id).toBe(first!.id);
});

test('steps of another guide come with their substeps, in their order', async () => {
  const { id } = await api.guides.create({ title: 'Other' });
  const first = await api.steps.create(id, { title: 'X' });
  const nested = await api.steps.create(id, { title: 'Y', parentId: first.id });
  const last = await api.steps.create(id, { title: 'Z' });
  const before = editor().flat[0]!.id;
  const said = await toasts(() => editorActions.importSteps([last.id, nested.id, first.id], { before }));
  expect(said).toEqual(['Imported 3 steps']);
  expect(titles()).toEqual(['X', 'Y', 'Z', 'A', 'B', 'C']);
  expect(
    editor()
      .flat.map((item) => item.number)
      .slice(0, 3),
  ).toEqual(['1', '1.1', '2']);
});

test('commands act on the selection, or else on the active step, and say what they did', async () => {
  expect(await toasts(() => editorActions.trash())).toEqual([]);
  editor().setActive(editor().flat[2]!.id);
  expect(await toasts(() => editorActions.trash())).toEqual([
    'Moved 1 step to deleted steps. Ctrl+Z to undo.',
  ]);
  expect(titles()).toEqual(['A', 'B']);
  const [a, b] = select(0, 1) as [string, string];
  await editorActions.toggleSkip([a]);
  await editorActions.toggleSkip();
  expect([undoLabel(), editor().steps.every((step) => step.skipped)]).toEqual(['Skip in export', true]);
  await editorActions.toggleSkip();
  expect([undoLabel(), editor().steps.some((step) => step.skipped)]).toEqual(['Include in export', false]);
  await editorActions.rearrange('indent', [b]);
  await editorActions.duplicate();
  expect(undoLabel()).toBe('Duplicate 2 steps');
  expect(titles()).toEqual(['A', 'B', 'A', 'B']);
  expect(editor().selected).toEqual([editor().flat[2]!.id]);
});

test('steps of a linked copy are skipped only in their set, and deleted there or all at once', async () => {
  const guideId = editor().guideId!;
  const set = await api.shared.create(guideId, select(1, 2), 'Set');
  await editor().reload();
  const leftOut = 'Reusable steps were left out. Edit them in their own editor, or unlink them first.';
  select(1);
  expect(await toasts(() => editorActions.toggleSkip())).toEqual([leftOut]);
  expect(await toasts(() => editorActions.trash())).toEqual([leftOut]);
  expect(undoLabel()).toBeUndefined();
  select(0, 1);
  expect(await toasts(() => editorActions.toggleSkip())).toEqual([leftOut]);
  expect(editor().steps.map((step) => step.skipped)).toEqual([true, false, false]);

  const [own, linked] = select(0, 1) as [string, string];
  await editorActions.move([linked], { kind: 'inside', id: own });
  expect(await toasts(() => editorActions.trash([own]))).toEqual([leftOut]);
  await editorActions.rearrange('outdent', [linked]);
  select(0, 1);
  expect(await toasts(() => editorActions.trash())).toEqual([
    leftOut,
    'Moved 1 step to deleted steps. Ctrl+Z to undo.',
  ]);
  expect(titles()).toEqual(['B', 'C']);
  select(0, 1);
  expect(await toasts(() => editorActions.trash())).toEqual([
    'Moved 2 steps to deleted steps. Ctrl+Z to undo.',
  ]);
  expect([titles(), await api.shared.usage(set.id)]).toEqual([[], []]);
});

test('what cannot be done is said', async () => {
  const ids = select(0);
  expect(await toasts(() => editorActions.paste('end'))).toEqual(['No image on the clipboard']);
  expect(await toasts(() => editorActions.scan(ids))).toEqual(['No screenshots to scan']);
  expect(await toasts(() => editorActions.clearBlurs(ids))).toEqual(['No blurs to remove']);
  expect(await toasts(() => editorActions.replaceImage(ids[0]!, 'clipboard'))).toEqual([
    'No image on the clipboard',
  ]);
  await api.shared.create(editor().guideId!, ids, 'Set');
  await editor().reload();
  select(0);
  expect(await toasts(() => editorActions.makeReusable())).toEqual([
    'Choose steps that aren’t already reusable',
  ]);
});

test('undo takes a callout, a choice and a mark away again, with what was typed into them', async () => {
  const [step] = editor().steps;
  const settings = () => editor().steps[0]!.settings;
  await editorActions.addCallout(step!.id, 'info');
  const typed = editorActions.updateCallouts(step!, ([callout]) => [{ ...callout!, title: 'Mind the gap' }]);
  await editorActions.updateCallouts(step!, () => [], 'Remove callout');
  await typed;
  await editor().undo();
  expect(settings().textBlocks).toMatchObject([{ title: 'Mind the gap' }]);
  await editorActions.addBranch(step!.id);
  await editorActions.toggleSetting(step!.id, 'contentBlock');
  for (let undone = 0; undone < 3; undone++) await editor().undo();
  expect(settings()).toMatchObject({ textBlocks: [], branches: [], contentBlock: false });
  for (let redone = 0; redone < 3; redone++) await editor().redo();
  expect(settings()).toMatchObject({ branches: [{ label: '' }], contentBlock: true });
  expect(settings().textBlocks).toHaveLength(1);
});

test('letters typed before a new step, choice or callout has its field are no commands', async () => {
  const now = vi.spyOn(performance, 'now');
  const isText = () => isStrayTyping({ key: 'e', ctrlKey: false, metaKey: false, altKey: false });
  const { id } = editor().steps[0]!;
  const { addStep, addBranch, addCallout } = editorActions;
  for (const [at, add] of [
    () => addStep('end'),
    () => addBranch(id),
    () => addCallout(id, 'info'),
  ].entries()) {
    now.mockReturnValue((at + 1) * 60_000);
    expect(isText()).toBe(false);
    const added = add();
    expect(isText()).toBe(true);
    await added;
  }
  now.mockRestore();
});

test('two quick edits of a list both count, though the second was made on an older view', async () => {
  const [step] = editor().steps;
  await editorActions.addCallout(step!.id, 'info');
  await editorActions.addCallout(step!.id, 'warning');
  const [first, second] = editor().steps[0]!.settings.textBlocks;
  await Promise.all([
    editorActions.updateCallouts(step!, (callouts) =>
      callouts.map((callout) => (callout.id === first!.id ? { ...callout, title: 'Mind the gap' } : callout)),
    ),
    editorActions.updateCallouts(
      step!,
      (callouts) => callouts.filter((callout) => callout.id !== second!.id),
      'Remove callout',
    ),
  ]);
  expect(editor().steps[0]!.settings.textBlocks).toEqual([{ ...first, title: 'Mind the gap' }]);
  expect(undoLabel()).toBe('Remove callout');
});

test('a page that goes away sends all edits that wait, though it hears no more answers', async () => {
  const [step] = editor().steps;
  await editorActions.addCallout(step!.id, 'info');
  const { list } = core.api.steps;
  vi.spyOn(core.api.steps, 'list').mockReturnValue(new Promise(() => {}));
  for (const typed of [{ title: 'Mind' }, { description: 'the gap' }])
    void editorActions.updateCallouts(step!, ([callout]) => [{ ...callout!, ...typed }]);
  sendWaitingSettings();
  const [stored] = await list(step!.guideId);
  expect(stored?.settings.textBlocks).toMatchObject([{ title: 'Mind', description: 'the gap' }]);
});

test('keys belong to the editor only when they have something to act on', () => {
  const press = (key: string, held: object = {}) =>
    shortcutFor(
      { key, code: '', ctrlKey: false, metaKey: false, shiftKey: false, altKey: false, ...held },
      () => {},
    );
  const ctrl = { ctrlKey: true };
  const { undo, redo } = editor();
  expect([press('z', ctrl), press('Z', { metaKey: true, shiftKey: true }), press('y', ctrl)]).toEqual([
    undo,
    redo,
    redo,
  ]);
  const needSteps = () =>
    [press('d', ctrl), press('ArrowUp', { altKey: true }), press('Delete')].map(Boolean);
  expect(needSteps()).toEqual([false, false, false]);
  editor().setActive(editor().flat[0]!.id);
  expect(needSteps()).toEqual([true, true, false]);
  select(0);
  expect(needSteps()).toEqual([true, true, true]);
  expect([press('v'), press('c', ctrl), press('ArrowUp')]).toEqual([undefined, undefined, undefined]);
});

test('the palette leads to every step by its number', async () => {
  await editorActions.addStep('end', true);
  const jumps = editorCommands(() => {}).filter((command) => command.group === 'Jump to step');
  expect(jumps.map((command) => command.title)).toEqual(['1  A', '2  B', '3  C', '  Untitled step']);
  jumps[1]!.run();
  expect(editor().selected).toEqual([editor().flat[1]!.id]);
});

test('a palette command neither loses marks of the open image editor nor is overwritten by it', async () => {
  const [step] = await api.steps.addImages(editor().guideId!, [picture(1)], null);
  await editor().reload();
  await editorActions.addStep('end');
  await annotate().open(step!.id);
  addMarks([{ kind: 'highlight', id: 'a', x: 0, y: 0, width: 9, height: 9, color: '#fde047' }]);
  const commands = editorCommands(() => {});
  const run = (id: string) => commands.find((command) => command.id === id)!.run();
  const marks = () => editor().steps.find(({ id }) => id === step!.id)!.annotations.length;
  await run('ed-undo');
  expect([annotate().stepId, marks(), undoLabel()]).toEqual([null, 0, 'Add step']);
  await run('ed-redo');
  expect(marks()).toBe(1);
});
