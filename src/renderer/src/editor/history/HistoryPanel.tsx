import { Clock, Pencil, Save, Trash2 } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { Modal } from '@/components/ui/Modal';
import { plural } from '@/lib/format';
import { useVersions } from './useVersions';
import { VersionSteps } from './VersionSteps';
import { when } from './when';
import './historyPanel.css';

export function HistoryPanel({ guideId, onClose }: { guideId: string; onClose: () => void }) {
  const { list, selectedId, detail, select, save, restore, rename, remove } = useVersions(guideId);
  return (
    <Modal
      title="Version history"
      width={800}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Close</Button>
          <Button variant="primary" onClick={save}>
            <Save /> Save version…
          </Button>
        </>
      }
    >
      <div className="history">
        {list?.length === 0 && (
          <p className="history-empty">
            <Clock aria-hidden="true" size={28} />
            No versions yet. Dovra saves one automatically while you work, or save one now.
          </p>
        )}
        {list && list.length > 0 && (
          <ul aria-label="Versions" className="history-versions">
            {list.map(({ id, label, createdAt, stepCount }) => (
              <li key={id}>
                <button type="button" aria-current={id === selectedId} onClick={() => select(id)}>
                  <strong>{label || 'Automatic version'}</strong>
                  <span>
                    {when(createdAt)} · {plural(stepCount, 'step')}
                  </span>
                </button>
              </li>
            ))}
          </ul>
        )}
        {detail && (
          <div className="history-detail">
            <div className="history-heading">
              <div>
                <h3>{detail.title}</h3>
                <time>{when(detail.createdAt)}</time>
              </div>
              <IconButton label="Name this version" onClick={() => rename(detail)}>
                <Pencil />
              </IconButton>
              <IconButton label="Delete version" onClick={() => remove(detail)}>
                <Trash2 />
              </IconButton>
              <Button variant="primary" onClick={() => restore(detail)}>
                Restore
              </Button>
            </div>
            <VersionSteps version={detail} />
          </div>
        )}
      </div>
    </Modal>
  );
}
