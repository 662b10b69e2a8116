import type { Folder, Guide } from '@shared/records';
import { beforeEach, expect, test, vi } from 'vitest';
import { type DialogRequest, useDialogStore } from '@/components/dialogs';
import { libraryActions } from './libraryActions';

const calls: unknown[][] = [];
const record =
  (name: string, answer: unknown = {}) =>
  async (...args: unknown[]) => {
    calls.push([name, ...args]);
    return answer;
  };
vi.stubGlobal('api', {
  guides: {
    update: record('update'),
    delete: record('delete'),
    duplicate: () => Promise.reject(new Error('Your disk is full.')),
  },
  folders: { rename: record('rename'), delete: record('deleteFolder') },
});

beforeEach(() => {
  calls.length = 0;
  useDialogStore.setState({ dialog: null, toasts: [] });
});

const guide = (id: string, title = id) =>
  ({ id, title, settings: { keepOffSites: false } }) as unknown as Guide;
const folder = { id: 'f', title: 'Finance' } as Folder;
const open = () => useDialogStore.getState().dialog as DialogRequest;
const answer = (value: unknown) => (open().resolve as (value: unknown) => void)(value);
const toasts = () => useDialogStore.getState().toasts.map(({ message }) => message);

test('renaming to the present name asks nothing of the core', async () => {
  const renaming = libraryActions.renameFolder(folder);
  expect(open().options).toMatchObject({ initial: 'Finance', confirmText: 'Rename' });
  answer('Finance');
  await renaming;
  const again = libraryActions.renameFolder(folder);
  answer('Accounting');
  await again;
  expect(calls).toEqual([['rename', 'f', 'Accounting']]);
});

test('deleting a folder spares its guides unless the box was ticked, and nothing goes when cancelled', async () => {
  for (const said of [{ checked: false }, { checked: true }, null]) {
    const deleting = libraryActions.deleteFolder(folder);
    answer(said);
    await deleting;
  }
  expect(calls).toEqual([
    ['deleteFolder', 'f', { deleteGuides: false }],
    ['deleteFolder', 'f', { deleteGuides: true }],
  ]);
});

test('the question before deleting guides names them', async () => {
  void libraryActions.deleteGuides([guide('One')]);
  expect(open().options).toMatchObject({
    title: 'Delete guide',
    message: 'This permanently deletes the guide and all screenshots:\n\n• One',
  });
  const deleting = libraryActions.deleteGuides([guide('One'), guide('Two')]);
  expect(open().options).toMatchObject({
    title: 'Delete 2 guides',
    message: 'This permanently deletes the guides and all screenshots:\n\n• One\n• Two',
  });
  answer({ checked: false });
  await deleting;
  expect(calls).toEqual([['delete', ['One', 'Two']]]);

  useDialogStore.setState({ dialog: null });
  await libraryActions.deleteGuides([]);
  await libraryActions.moveGuides([]);
  expect(open()).toBeNull();
});

test('the outcome is told, a failure by itself', async () => {
  await libraryActions.toggleGuideKeepOffSites(guide('g', '  '));
  await libraryActions.duplicateGuide(guide('g'));
  expect(calls).toEqual([['update', 'g', { settings: { keepOffSites: true } }]]);
  expect(toasts()).toEqual(['“Untitled” is kept off websites', 'Your disk is full.']);
});
