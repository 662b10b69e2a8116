import { create } from 'zustand';

/** Covers the save that is sent when a field is left or a dialog closes. */
const SAVING_MS = 1000;

/** Counts the fields and dialogs that may hold input which the library does not have yet. */
export const useOpenWork = create(() => ({ count: 0 }));

const add = (change: number) => useOpenWork.setState(({ count }) => ({ count: count + change }));

/** Returns the function that ends it, to be called once. */
export function beginWork(): () => void {
  add(1);
  return () => void setTimeout(() => add(-1), SAVING_MS);
}
