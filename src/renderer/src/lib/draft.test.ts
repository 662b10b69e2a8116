import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useDialogStore } from '@/components/dialogs';
import { Draft } from './draft';

let saved: string[];
let shown: string;
let draft: Draft;
const pause = () => vi.advanceTimersByTime(800);

function enter() {
  saved = [];
  shown = 'old';
  draft = new Draft(
    'old',
    (text) => {
      saved.push(text);
    },
    (text) => {
      shown = text;
    },
  );
  draft.enter();
}

beforeEach(() => {
  vi.useFakeTimers();
  enter();
});
afterEach(() => vi.useRealTimers());

test('the text is saved once, at the first pause or when the field is left', () => {
  draft.type('n');
  draft.type('new');
  expect(saved).toEqual([]);
  pause();
  expect(saved).toEqual(['new']);
  draft.leave();
  draft.type('newer');
  draft.leave();
  pause();
  expect(saved).toEqual(['new', 'newer']);
});

test('typing that goes on without a pause is saved on the way', () => {
  for (let length = 1; length <= 20; length++) {
    draft.type('x'.repeat(length));
    vi.advanceTimersByTime(200);
  }
  expect(saved).toEqual(['x'.repeat(15)]);
});

test.each([
  ['reverting', () => draft.revert()],
  ['emptying the field', () => draft.type('')],
])('typing that begins anew long after %s has its whole pause', (_, drop) => {
  draft.type('x');
  drop();
  vi.advanceTimersByTime(5000);
  draft.type('y');
  vi.advanceTimersByTime(700);
  expect(saved).toEqual([]);
});

test('an emptied field is saved only when it is left', () => {
  draft.type('   ');
  pause();
  expect(saved).toEqual([]);
  draft.leave();
  expect(saved).toEqual(['   ']);
});

test('a value from outside loses against typed text', () => {
  draft.type('mine');
  draft.take('theirs');
  expect(shown).toBe('mine');
  draft.leave();
  expect(saved).toEqual(['mine']);
  draft.take('stored');
  expect(shown).toBe('stored');
});

test('a value from outside shows in a field that is only visited, which saves nothing', () => {
  draft.take('theirs');
  expect(shown).toBe('theirs');
  draft.leave();
  expect(saved).toEqual([]);
});

test('reverting saves nothing, not even the text that waits for a pause', () => {
  draft.type('new');
  draft.revert();
  draft.leave();
  pause();
  expect(shown).toBe('old');
  expect(saved).toEqual([]);
});

test('the old text typed again while the save is under way is saved too', () => {
  draft.type('new');
  pause();
  draft.type('old');
  draft.leave();
  expect(saved).toEqual(['new', 'old']);
});

test('a failed save is told, and the same text is saved when the field is left', async () => {
  draft.onCommit = (text) => {
    saved.push(text);
    return saved.length === 1 ? Promise.reject(new Error('Your disk is full.')) : undefined;
  };
  draft.type('new');
  await vi.advanceTimersByTimeAsync(800);
  expect(useDialogStore.getState().toasts).toMatchObject([{ message: 'Your disk is full.', kind: 'error' }]);
  draft.leave();
  draft.enter();
  draft.leave();
  expect(saved).toEqual(['new', 'new']);
});
