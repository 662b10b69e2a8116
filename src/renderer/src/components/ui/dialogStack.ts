import { useLayoutEffect, useState } from 'react';
import { create } from 'zustand';

/** The open dialogs, the newest last. */
const useStack = create<{ open: readonly symbol[] }>(() => ({ open: [] }));

/** While one is open, the page beneath leaves the keyboard to it. */
export const isDialogOpen = () => useStack.getState().open.length > 0;
export const useDialogOpen = () => useStack(({ open }) => open.length > 0);

/** Keeps a dialog on the stack while it is mounted. Returns a test of whether it is the top one. */
export function useDialogStack(): () => boolean {
  const [id] = useState(() => Symbol('dialog'));
  useLayoutEffect(() => {
    useStack.setState(({ open }) => ({ open: [...open, id] }));
    return () => useStack.setState(({ open }) => ({ open: open.filter((other) => other !== id) }));
  }, [id]);
  return () => useStack.getState().open.at(-1) === id;
}
