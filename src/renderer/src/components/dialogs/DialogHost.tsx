import { useDialogStore } from '.';
import { ConfirmDialog } from './ConfirmDialog';
import { FolderDialog } from './FolderDialog';
import { PromptDialog } from './PromptDialog';
import './dialogHost.css';

/** Draws the open question and the toasts of the whole window. */
export function DialogHost() {
  const { dialog, toasts } = useDialogStore();
  return (
    <>
      {dialog?.kind === 'prompt' && <PromptDialog key={dialog.id} {...dialog} />}
      {dialog?.kind === 'confirm' && <ConfirmDialog key={dialog.id} {...dialog} />}
      {dialog?.kind === 'folder' && <FolderDialog key={dialog.id} {...dialog} />}
      <div className="toasts">
        {toasts.map(({ id, kind, message }) => (
          <div key={id} role={kind === 'error' ? 'alert' : 'status'} className={`toast toast-${kind}`}>
            {message}
          </div>
        ))}
      </div>
    </>
  );
}
