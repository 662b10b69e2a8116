import { expect, test } from 'vitest';
import { ExportCancelled } from '../cancelled';
import { type BatchAction, runBatch } from './runBatch';

test('failures and warnings are listed, and cancelling keeps what is done', async () => {
  const guides = ['One', '', 'Three', 'Four', 'Five'].map((title, place) => ({ id: `${place + 1}`, title }));
  const action: BatchAction = async ({ id }) => {
    if (id === '2') throw new Error('Your disk is full.');
    if (id === '4') throw new ExportCancelled();
    return id === '3' ? ['A screenshot is gone.'] : [];
  };
  expect(await runBatch(guides, action, new AbortController().signal, () => {})).toEqual({
    successes: 2,
    problems: ['Untitled: Your disk is full.', 'Three: A screenshot is gone.'],
    left: 2,
  });
});
