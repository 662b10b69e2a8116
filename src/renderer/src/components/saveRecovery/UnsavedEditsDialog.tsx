import { goTo, routes } from '@/lib/routes';
import { discardEdit, type UnsavedEdit } from '@/stores/unsavedEdits';
import { confirm } from '../dialogs';
import { Button } from '../ui/Button';
import { inputClass } from '../ui/inputClass';
import { Modal } from '../ui/Modal';
import './unsavedEditsDialog.css';

interface UnsavedEditsDialogProps {
  /** With their keys. */
  edits: [string, UnsavedEdit][];
  retrying: boolean;
  onClose: () => void;
}

export function UnsavedEditsDialog({ edits, retrying, onClose }: UnsavedEditsDialogProps) {
  return (
    <Modal title="Unsaved edits" width={620} onClose={onClose}>
      {edits.map(([key, { label, guideId, value, error }]) => (
        <section key={key} className="unsaved-edit">
          <header>
            <h3>{label}</h3>
            <Button
              onClick={() => {
                onClose();
                goTo(routes.guide(guideId));
              }}
            >
              Open guide
            </Button>
          </header>
          <p className="unsaved-edit-error">{error}</p>
          <textarea readOnly aria-label={`Draft: ${label}`} className={inputClass} rows={4} value={value} />
          <footer>
            <p>Description drafts contain formatting markup. You can select and copy this text.</p>
            <Button variant="danger" disabled={retrying} onClick={() => discard(key)}>
              Discard draft
            </Button>
          </footer>
        </section>
      ))}
    </Modal>
  );
}

async function discard(key: string): Promise<void> {
  const sure = await confirm({
    title: 'Discard unsaved edit?',
    message: 'This permanently removes this recovery draft. The saved guide is unchanged.',
    confirmText: 'Discard draft',
    danger: true,
  });
  if (sure) discardEdit(key);
}
