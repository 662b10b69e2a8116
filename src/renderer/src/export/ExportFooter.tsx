import { formatInfo } from '@shared/export/options';
import { CircleCheck, FolderOpen } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { ProgressBar } from '@/components/ui/ProgressBar';
import { Spinner } from '@/components/ui/Spinner';
import { tooltip } from '@/components/ui/tooltip';
import { attempt } from '@/lib/actions';
import type { RunStatus } from './exportRun';
import type { FinishedExport } from './pipeline';
import './exportFooter.css';

interface ExportFooterProps {
  status: RunStatus;
  format: Parameters<typeof formatInfo>[0];
  /** The dialog cannot be closed now. */
  locked: boolean;
  /** Absent while publishing, which has its own button. */
  onExport?: () => void;
  onCancel: () => void;
  onClose: () => void;
}

export function ExportFooter({ status, format, locked, onExport, onCancel, onClose }: ExportFooterProps) {
  const running = status.phase === 'running';
  return (
    <footer className="export-footer">
      <div role="status" className="export-status">
        {running && <Progress {...status} />}
        {status.phase === 'done' && <Finished {...status} />}
      </div>
      {running ? (
        <Button onClick={onCancel}>Cancel</Button>
      ) : (
        <Button disabled={locked} onClick={onClose}>
          Close
        </Button>
      )}
      {onExport && (
        <Button variant="primary" disabled={running} onClick={onExport}>
          Export {formatInfo(format).label}
        </Button>
      )}
    </footer>
  );
}

type Running = Extract<RunStatus, { phase: 'running' }>;

function Progress({ done, total, label }: Running) {
  const share = total > 0 ? done / total : 0.1;
  return (
    <div className="export-progress">
      <Spinner />
      {/* Read aloud, it would never end. The bar says as much to whoever asks. */}
      <span aria-hidden="true">{progressText({ done, total, label })}</span>
      <ProgressBar label="Export progress" value={share} />
    </div>
  );
}

function progressText({ done, total, label }: Omit<Running, 'phase'>): string {
  if (total === 0) return 'Exporting…';
  if (label) return `${label}… ${Math.round((done / total) * 100)}%`;
  return `Preparing screenshots ${done} of ${total}…`;
}

function Finished({ path, warnings }: FinishedExport) {
  return (
    <>
      <div className="export-finished">
        <CircleCheck aria-hidden="true" />
        <span {...tooltip(path)}>Exported to {path}</span>
        <Button variant="ghost" onClick={() => attempt(() => api.export.open(path))}>
          Open
        </Button>
        <Button variant="ghost" onClick={() => attempt(() => api.export.reveal(path))}>
          <FolderOpen aria-hidden="true" />
          Show in folder
        </Button>
      </div>
      {warnings.length > 0 && <p className="export-warnings">{warnings.join(' ')}</p>}
    </>
  );
}
