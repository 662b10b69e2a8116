import { useLayoutEffect, useState } from 'react';

/** The open dialogs, the newest last. */
const stack: symbol[] = [];

/** While one is open, the page beneath leaves the keyboard to it. */
export const isDialogOpen = () => stack.length > 0;

/** Keeps a dialog on the stack while it is mounted. Returns a test of whether it is the top one. */
export function useDialogStack(): () => boolean {
  const [id] = useState(() => Symbol('dialog'));
  useLayoutEffect(() => {
    stack.push(id);
    return () => void stack.splice(stack.indexOf(id), 1);
  }, [id]);
  return () => stack.at(-1) === id;
}
