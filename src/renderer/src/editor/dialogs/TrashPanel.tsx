import { Undo2 } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Modal } from '@/components/ui/Modal';
import { attempt } from '@/lib/actions';
import { formatDate } from '@/lib/format';
import { useSettings } from '@/stores/settings';
import { editorActions } from '../commands';
import { useEditor } from '../store';
import { TickedStep } from './TickedStep';
import { withTick } from './withTick';
import './trashPanel.css';

/** The guide's deleted steps, to bring back or to delete for good. */
export function TrashPanel({ onClose }: { onClose: () => void }) {
  const trash = useEditor((state) => state.trash);
  const { dateFormat } = useSettings((state) => state.settings.general);
  const [ticked, setTicked] = useState<readonly string[]>([]);
  const chosen = ticked.filter((id) => trash.some((step) => step.id === id));

  const run = (command: (ids: string[]) => Promise<void>) =>
    attempt(async () => {
      await command(chosen);
      setTicked([]);
    });

  return (
    <Modal
      title="Deleted steps"
      width={600}
      onClose={onClose}
      footer={
        <>
          <Button variant="danger" disabled={!chosen.length} onClick={() => run(editorActions.purge)}>
            Delete forever
          </Button>
          <Button variant="primary" disabled={!chosen.length} onClick={() => run(editorActions.restore)}>
            <Undo2 /> Restore
          </Button>
        </>
      }
    >
      {trash.length > 0 ? (
        <ul className="ticked-steps">
          {trash.map((step) => (
            <TickedStep
              key={step.id}
              step={step}
              label={`Select deleted step ${step.title || 'Untitled step'}`}
              checked={chosen.includes(step.id)}
              onChange={(on) => setTicked(withTick(ticked, step.id, on))}
            >
              <time className="trash-time">{formatDate(step.deletedAt ?? '', dateFormat)}</time>
            </TickedStep>
          ))}
        </ul>
      ) : (
        <p className="trash-empty">Nothing in here.</p>
      )}
    </Modal>
  );
}
