import { create } from 'zustand';

interface PromptOptions {
  title: string;
  /** Above the field. */
  label: string;
  initial?: string;
  confirmText?: string;
}

interface ConfirmOptions {
  title: string;
  /** May hold line breaks. */
  message: string;
  /** The label of a check box. */
  checkbox?: string;
  confirmText?: string;
  danger?: boolean;
}

interface FolderOptions {
  title: string;
  /** Not offered, nor anything beneath it. */
  excludeId?: string;
}

interface Question<Kind extends string, Options, Answer> {
  kind: Kind;
  /** Each question is drawn afresh under its own id. */
  id: number;
  options: Options;
  resolve: (answer: Answer | null) => void;
}

export type PromptRequest = Question<'prompt', Required<PromptOptions>, string>;
export type ConfirmRequest = Question<
  'confirm',
  ConfirmOptions & { confirmText: string },
  { checked: boolean }
>;
export type FolderRequest = Question<'folder', FolderOptions, { folderId: string | null }>;
export type DialogRequest = PromptRequest | ConfirmRequest | FolderRequest;

interface Toast {
  id: number;
  message: string;
  kind: 'info' | 'error';
}

interface DialogStore {
  dialog: DialogRequest | null;
  toasts: Toast[];
}

export const useDialogStore = create<DialogStore>(() => ({ dialog: null, toasts: [] }));

let lastDialog = 0;
let lastToast = 0;

/** One question at a time: a newer one answers the open one with null. */
function ask<Answer>(
  question: (id: number, resolve: (answer: Answer | null) => void) => DialogRequest,
): Promise<Answer | null> {
  return new Promise((resolve) => {
    useDialogStore.getState().dialog?.resolve(null);
    lastDialog += 1;
    const id = lastDialog;
    const dialog = question(id, (answer) => {
      useDialogStore.setState((now) => (now.dialog?.id === id ? { dialog: null } : now));
      resolve(answer);
    });
    useDialogStore.setState({ dialog });
  });
}

/** Answers the entered text, trimmed and never empty, or null when cancelled. */
export function prompt(asked: PromptOptions): Promise<string | null> {
  const options = { initial: '', confirmText: 'Save', ...asked };
  return ask((id, resolve) => ({ kind: 'prompt', id, options, resolve }));
}

/** Answers null when cancelled. */
export function confirm(asked: ConfirmOptions): Promise<{ checked: boolean } | null> {
  const options = { confirmText: 'OK', ...asked };
  return ask((id, resolve) => ({ kind: 'confirm', id, options, resolve }));
}

/** Answers the chosen folder, null in it for the top level, or null when cancelled. */
export function pickFolder(options: FolderOptions): Promise<{ folderId: string | null } | null> {
  return ask((id, resolve) => ({ kind: 'folder', id, options, resolve }));
}

const SHOWN_MS = { info: 3000, error: 6000 };

export function toast(message: string, kind: Toast['kind'] = 'info'): void {
  lastToast += 1;
  const shown = { id: lastToast, message, kind };
  useDialogStore.setState(({ toasts }) => ({ toasts: [...toasts, shown] }));
  setTimeout(
    () => useDialogStore.setState(({ toasts }) => ({ toasts: toasts.filter((other) => other !== shown) })),
    SHOWN_MS[kind],
  );
}
