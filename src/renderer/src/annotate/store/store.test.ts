import { type Annotation, type BlurMark, isBlur } from '@shared/annotations';
import { noFrame, plainLook } from '@shared/annotations/imageLook';
import { turnStep } from '@shared/annotations/imageTransform';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useDialogStore } from '@/components/dialogs';
import { stepById, useEditor } from '@/editor/store';
import { realCore } from '../../../../../test/support/realCore';
import { picture, type TestService } from '../../../../main/service/testService';
import { hideSensitiveInfo, hideText } from '../actions/hideText';
import { addMarks, duplicateSelection } from '../actions/marks';
import { copySelectionTo, frameAllSteps } from '../actions/otherSteps';
import { annotate } from '.';
import { saveNow } from './saving';

let core: TestService;
let guideId: string;
let first: string;
let second: string;

const editor = () => useEditor.getState();
const mark = (id: string): Annotation => ({
  kind: 'highlight',
  id,
  x: 0,
  y: 50,
  width: 9,
  height: 9,
  color: '#fde047',
});
const BLUR = { kind: 'blur', id: 'b', reason: 'manual', x: 0, y: 0, width: 9, height: 9 } as const;
const stored = async (id = first) => (await api.steps.list(guideId)).find((step) => step.id === id)!;
const kinds = (marks: Annotation[]) => marks.map(({ kind }) => kind).sort();
const storedKinds = async (id = first) => kinds((await stored(id)).annotations);
const toasts = () => useDialogStore.getState().toasts.map(({ message }) => message);

beforeEach(async () => {
  core = realCore();
  core.screen.text = 'Mail ada@example.com now';
  useDialogStore.setState({ toasts: [] });
  guideId = (await api.guides.create({ title: 'Guide' })).id;
  const steps = await api.steps.addImages(guideId, [picture(1), picture(2)], null);
  [first, second] = steps.map(({ id }) => id) as [string, string];
  await editor().open(guideId);
  await annotate().open(first);
});

afterEach(() => annotate().close());

test('an automatic blur that is enlarged or copied counts as drawn by hand, until that is undone', async () => {
  await core.scan.scan(first, true);
  await editor().reload();
  const reason = () => annotate().annotations.map((found) => isBlur(found) && found.reason);
  const [blur] = annotate().annotations as [BlurMark];
  expect(reason()).toEqual(['email']);
  annotate().begin();
  annotate().previewMarks({ ...blur, width: 2 * blur.width });
  annotate().end();
  expect(reason()).toEqual(['manual']);
  annotate().undo();
  expect(reason()).toEqual(['email']);
  annotate().select([blur.id]);
  duplicateSelection();
  expect(reason()).toEqual(['email', 'manual']);
  await annotate().close();
  await api.steps.copyAnnotations(first, [blur.id], [second]);
  expect((await stored(second)).annotations).toMatchObject([{ reason: 'manual' }]);
});

test.each([
  ['has', true],
  ['has not', false],
])('a blur of a background scan that the page %s heard of survives saving and undoing', async (_, heard) => {
  addMarks([mark('a')]);
  await core.scan.scan(first, true);
  await core.scan.scan(second, true);
  if (heard) await editor().reload();
  await annotate().close();
  expect(await storedKinds()).toEqual(['blur', 'highlight']);
  await editor().undo();
  expect([await storedKinds(), await storedKinds(second)]).toEqual([['blur'], ['blur']]);
});

test('such a blur is no step of the history, and can be deleted', async () => {
  addMarks([mark('a')]);
  await core.scan.scan(first, true);
  await editor().reload();
  annotate().undo();
  expect([kinds(annotate().annotations), annotate().past]).toEqual([['blur'], []]);
  annotate().change([]);
  await editor().reload();
  await annotate().close();
  expect(await storedKinds()).toEqual([]);
});

test('the blurs of a scan that the person asked for go with the edit', async () => {
  await hideSensitiveInfo(stepById(first)!);
  expect([kinds(annotate().annotations), annotate().past.length]).toEqual([['blur'], 1]);
  await annotate().close();
  await editor().undo();
  expect(await storedKinds()).toEqual([]);
});

test.each([
  ['discarded', 'cancel', ['blur'], []],
  ['finished', 'end', ['blur', 'highlight'], ['blur']],
] as const)(
  'blurs of a search that ends during a gesture stay when that is %s',
  async (_, how, kept, undone) => {
    const search = hideText(stepById(first)!, 'ada', {}, false);
    annotate().begin();
    annotate().preview([mark('a')]);
    await search;
    annotate()[how]();
    await saveNow();
    expect([kinds(annotate().annotations), await storedKinds()]).toEqual([kept, kept]);
    annotate().undo();
    expect(kinds(annotate().annotations)).toEqual(undone);
  },
);

test.each(['before', 'after'])(
  'text that was hidden in other steps %s the editor closed is taken back on its own, after what was done since',
  async (when) => {
    const search = hideText(stepById(first)!, 'ada', {}, true);
    if (when === 'before') await search;
    addMarks([mark('a')]);
    await annotate().close();
    await search;
    expect(await storedKinds(second)).toEqual(['blur']);
    const undone = [
      ['Edit image', ['blur']],
      ['Hide text in other steps', []],
    ] as const;
    for (const [label, kinds] of undone) {
      expect(editor().undoStack.at(-1)!.label).toBe(label);
      await editor().undo();
      expect(await storedKinds(second)).toEqual(kinds);
    }
    for (const _ of undone) await editor().redo();
    expect(await storedKinds(second)).toEqual(['blur']);
  },
);

test('a text is hidden in the open screenshot though the page is closed before that is read', async () => {
  core.screen.turns = 30;
  void hideText(stepById(first)!, 'ada', {}, false);
  // The core has heard of it by now.
  expect(core.scan.queuedIn(guideId)).toBe(1);
  await core.scan.settle();
  expect(await storedKinds()).toEqual(['blur']);
});

test('a blur that comes from elsewhere during a search is shown after it', async () => {
  core.screen.turns = 30;
  const search = hideText(stepById(first)!, 'nobody', {}, false);
  await core.scan.scan(first, true);
  await editor().reload();
  await search;
  expect(kinds(annotate().annotations)).toEqual(['blur']);
});

test('a text is hidden in copies that are made of the open step before that is read, and undone before them', async () => {
  core.screen.turns = 30;
  const search = hideText(stepById(first)!, 'ada', {}, false);
  await annotate().close();
  const copy = await api.guides.duplicate(guideId);
  await editor().mutate('Delete', () => api.steps.trash([second]));
  await search;
  const [copied] = await api.steps.list(copy.id);
  expect([await storedKinds(), kinds(copied!.annotations)]).toEqual([['blur'], ['blur']]);
  expect(editor().undoStack.map(({ label }) => label)).toEqual(['Hide text', 'Delete']);
});

test('a text that is hidden in all steps is hidden in the original picture of the open one too', async () => {
  await annotate().close();
  await api.steps.replaceImage(first, picture(3));
  await editor().reload();
  await annotate().open(first);
  await hideText(stepById(first)!, 'ada', {}, true);
  expect(toasts()).toEqual(['Hid 2 matches in 2 steps']);
  await annotate().close();
  await editor().undo();
  expect([await storedKinds(), await storedKinds(second)]).toEqual([[], ['blur']]);
  await api.steps.restoreOriginalImage(first);
  expect(await storedKinds()).toEqual(['blur']);
});

test('a text is not hidden again under a solid cover, here or in other steps', async () => {
  const cover = { kind: 'blur', id: 'c', reason: 'manual', x: 0, y: 0, width: 300, height: 40 } as const;
  const annotations = [{ ...cover, mode: 'solid' as const }];
  await api.steps.setImageEdits(second, { annotations, crop: null });
  addMarks(annotations);
  await hideText(stepById(first)!, 'ada', {}, true);
  await saveNow();
  expect([(await stored()).annotations, (await stored(second)).annotations]).toEqual([
    annotations,
    annotations,
  ]);
});

const FIX = 'Edit them in their own editor, or unlink them first.';

test('reusable steps are left out of copied marks and frames', async () => {
  const told = [`Reusable steps were left out. ${FIX}`, 'Copied 2 annotations to 1 step'];
  const marks = [mark('a'), BLUR];
  const set = await api.shared.create(guideId, [second], 'Set');
  const [third] = await api.steps.addImages(guideId, [picture(3)], null);
  await editor().reload();
  const linked = editor().steps.find(({ settings }) => settings.sharedFrom)!.id;
  addMarks(marks);
  annotate().select(marks.map(({ id }) => id));
  await copySelectionTo(stepById(first)!, [linked, third!.id]);
  expect(toasts()).toEqual(told);

  annotate().setFrame({ ...noFrame, style: 'border' });
  await frameAllSteps();
  expect(toasts().slice(told.length)).toEqual([
    `Reusable steps were left out. ${FIX}`,
    'Frame applied to 2 screenshots',
  ]);
  const shown = async () =>
    (await api.steps.list(guideId)).map(({ annotations, settings }) => [
      kinds(annotations).join(),
      settings.frame.style,
    ]);
  const before = await shown();
  await api.guides.update(set.id, { title: 'Renamed' });
  await vi.waitFor(async () =>
    expect((await stored(linked)).settings.sharedFrom?.stamp).toContain('Renamed'),
  );
  expect(await shown()).toEqual(before);
  expect(await storedKinds(linked)).toEqual([]);
});

test('a blur of a background scan that ends after closing survives undoing', async () => {
  addMarks([mark('a')]);
  await annotate().close();
  await core.scan.scan(first, true);
  await editor().undo();
  expect(await storedKinds()).toEqual(['blur']);
});

test('a blur that a turn did not know of stays on the turned picture', async () => {
  await core.scan.scan(first, true);
  const edits = { annotations: [], crop: null, click: null, capture: null };
  await api.steps.turnImage(first, picture(3), edits, 'flip-vertical');
  expect(await storedKinds()).toEqual(['blur']);
});

test('a change made while the step is being switched is kept', async () => {
  const switched = annotate().switchStep(second);
  addMarks([mark('a')]);
  await switched;
  addMarks([mark('b')]);
  await saveNow();
  expect([(await stored()).annotations, (await stored(second)).annotations]).toEqual([
    [mark('a')],
    [mark('b')],
  ]);
});

test('marks of a picture that was replaced meanwhile are not saved onto the new one', async () => {
  addMarks([mark('a')]);
  await api.steps.replaceImage(first, picture(3));
  await editor().reload();
  await annotate().close();
  expect(await storedKinds()).not.toContain('highlight');
});

test('a look that was changed just before closing can be undone', async () => {
  annotate().setLook({ ...plainLook, grayscale: true });
  await annotate().close();
  expect((await stored()).settings.imageLook.grayscale).toBe(true);
  await editor().undo();
  expect((await stored()).settings.imageLook).toEqual(plainLook);
});

test('undoing a turn puts the clicked control back and drops the turned words', async () => {
  await annotate().close();
  const capture = { element: { name: 'Save', bounds: { x: 10, y: 20, width: 30, height: 40 } } };
  const edits = { annotations: [], crop: null, click: { x: 15, y: 25 }, capture };
  await api.steps.turnImage(first, picture(3), edits, 'flip-vertical');
  await editor().reload();
  await annotate().open(first);
  const turned = turnStep('rotate-right', edits, { width: 200, height: 100 });
  await api.steps.turnImage(first, picture(4), turned, 'rotate-right');
  await annotate().reloadStep();
  await annotate().loadOcr();
  await annotate().close();

  core.screen.text = 'Upright';
  await editor().undo();
  expect(await stored()).toMatchObject(edits);
  expect(await api.steps.ocrWords(first)).toMatchObject([{ text: 'Upright' }]);
});

test.each([
  ['drawing', [], [BLUR], 'undo'],
  ['enlarging', [BLUR], [{ ...BLUR, width: 20 }], 'undo'],
  ['deleting', [BLUR], [], 'redo'],
] as const)('a blur that was changed elsewhere stays so when its %s is taken back', async (...row) => {
  const [, before, after, kind] = row;
  for (const marks of [before, after]) {
    await annotate().open(first);
    annotate().change([...marks]);
    await annotate().close();
  }
  if (kind === 'redo') await editor().undo();
  const annotations = [{ ...BLUR, y: 40, width: 20 }];
  await api.steps.setImageEdits(first, { annotations, crop: null });
  await editor()[kind]();
  expect((await stored()).annotations).toEqual(annotations);
});

test('words under a blur are answered as they are, and stay masked in the library', async () => {
  await core.scan.scan(first, true);
  expect(await annotate().loadOcr()).toMatchObject([{ text: 'Mail ada@example.com now' }]);
  expect((await stored()).ocrText).not.toContain('ada');
});

test('a failed recognition or scan tells its error and nothing else', async () => {
  vi.spyOn(core.scan, 'realWords').mockRejectedValue(new Error('No engine'));
  vi.spyOn(core.scan, 'scan').mockRejectedValue(new Error('No engine'));
  await hideText(stepById(first)!, 'ada', {}, false);
  await hideSensitiveInfo(stepById(first)!);
  expect(toasts()).toEqual(['Text recognition failed: No engine', 'No engine']);
});
