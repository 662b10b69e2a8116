import { afterEach, expect, test, vi } from 'vitest';
import { confirm, prompt, toast, useDialogStore } from '.';

const open = () => useDialogStore.getState().dialog;
const shown = () => useDialogStore.getState().toasts.map(({ message }) => message);

afterEach(() => vi.useRealTimers());

test('a newer question answers the open one with null and takes its place', async () => {
  const name = prompt({ title: 'New folder', label: 'Folder name' });
  const first = open();
  const sure = confirm({ title: 'Delete', message: 'Really?' });
  expect(await name).toBeNull();
  expect(open()).toMatchObject({ kind: 'confirm', options: { confirmText: 'OK' } });

  first?.resolve(null);
  expect(open(), 'a late answer closes only its own dialog').toMatchObject({ kind: 'confirm' });

  const request = open();
  if (request?.kind === 'confirm') request.resolve({ checked: false });
  expect(await sure).toEqual({ checked: false });
  expect(open()).toBeNull();
});

test('the dialog is gone before its caller goes on, so that the caller can ask again', async () => {
  const name = prompt({ title: 'Rename', label: 'Name' }).then(() => open());
  open()?.resolve(null);
  expect(await name).toBeNull();
});

test('each toast lives by its own timer', () => {
  vi.useFakeTimers();
  toast('saved');
  vi.advanceTimersByTime(1000);
  toast('failed', 'error');
  toast('copied');
  expect(shown()).toEqual(['saved', 'failed', 'copied']);
  vi.advanceTimersByTime(2000);
  expect(shown()).toEqual(['failed', 'copied']);
  vi.advanceTimersByTime(1000);
  expect(shown()).toEqual(['failed']);
  vi.advanceTimersByTime(3000);
  expect(shown()).toEqual([]);
});
