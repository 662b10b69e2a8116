import { expect, test } from 'vitest';
import { useDialogStore } from '@/components/dialogs';
import { attempt, quoteList } from './actions';
import { recentReportErrors } from './reportErrors';

test('a failed action ends in one toast, one remembered error and no answer, however it fails', async () => {
  const throwing = () => {
    throw new Error('Folder not found: 7');
  };
  expect(await attempt(throwing)).toBeUndefined();
  expect(await attempt(() => Promise.reject('offline'))).toBeUndefined();
  expect(await attempt(async () => 'saved')).toBe('saved');
  expect(useDialogStore.getState().toasts).toMatchObject([
    { kind: 'error', message: 'Folder not found: 7' },
    { kind: 'error', message: 'offline' },
  ]);
  expect(recentReportErrors()).toMatchObject([
    { source: 'App action', message: 'Error: Folder not found: 7' },
    { source: 'App action', message: 'offline' },
  ]);
});

test('long lists of titles end with how many more there are', () => {
  const titles = ['a', 'b', 'c', 'd', 'e', 'f', 'g'];
  expect(quoteList(titles)).toBe('• a\n• b\n• c\n• d\n• e\n…and 2 more');
  expect(quoteList(titles.slice(0, 5))).toBe('• a\n• b\n• c\n• d\n• e');
  expect(quoteList([])).toBe('');
});
