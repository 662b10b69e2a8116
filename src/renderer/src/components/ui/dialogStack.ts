import { useLayoutEffect, useState } from 'react';
import { create } from 'zustand';

interface OpenDialog {
  id: symbol;
  savesItself: boolean;
}

/** The open dialogs, the newest last. */
const useStack = create<{ open: readonly OpenDialog[] }>(() => ({ open: [] }));

/** While one is open, the page beneath leaves the keyboard to it. */
export const isDialogOpen = () => useStack.getState().open.length > 0;
/** Whether leaving the page would cost what is done in a dialog. */
export const useWorkInDialog = () => useStack(({ open }) => open.some(({ savesItself }) => !savesItself));

/** Keeps a dialog on the stack while it is mounted. Returns a test of whether it is the top one. */
export function useDialogStack(savesItself = false): () => boolean {
  const [id] = useState(() => Symbol('dialog'));
  useLayoutEffect(() => {
    useStack.setState(({ open }) => ({ open: [...open, { id, savesItself }] }));
    return () => useStack.setState(({ open }) => ({ open: open.filter((other) => other.id !== id) }));
  }, [id, savesItself]);
  return () => useStack.getState().open.at(-1)?.id === id;
}
