import { type ExportFormat, formatInfo } from '@shared/export/options';
import { CircleCheck, FolderOpen } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { ProgressBar } from '@/components/ui/ProgressBar';
import { Spinner } from '@/components/ui/Spinner';
import { tooltip } from '@/components/ui/tooltip';
import { attempt } from '@/lib/actions';
import { isAnimated, type RunStatus } from './exportRun';
import type { FinishedExport } from './pipeline';
import './exportFooter.css';

interface ExportFooterProps {
  status: RunStatus;
  format: ExportFormat;
  publishing: boolean;
  /** Absent while publishing, which has its own button. */
  onExport?: () => void;
  /** Present while a rendered video or GIF waits to be saved. */
  onDiscard?: () => void;
  onCancel: () => void;
  onClose: () => void;
}

export function ExportFooter(props: ExportFooterProps) {
  const { status, format, publishing, onExport, onDiscard, onCancel, onClose } = props;
  const running = status.phase === 'running';
  return (
    <footer className="export-footer">
      <div role="status" className="export-status">
        {running && <Progress {...status} />}
        {status.phase === 'done' && <Finished {...status} />}
      </div>
      {/* Two buttons: the second click of a double click on “Cancel” must not close the dialog. */}
      {running || publishing ? (
        <Button key="cancel" onClick={onCancel}>
          Cancel
        </Button>
      ) : (
        <Button key="close" onClick={onClose}>
          Close
        </Button>
      )}
      {onDiscard && !running && <Button onClick={onDiscard}>Discard preview</Button>}
      {onExport && (
        <Button variant="primary" disabled={running} onClick={onExport}>
          {actionLabel(format, onDiscard !== undefined)}
        </Button>
      )}
    </footer>
  );
}

function actionLabel(format: ExportFormat, rendered: boolean): string {
  if (!isAnimated(format)) return `Export ${formatInfo(format).label}`;
  if (!rendered) return 'Render preview';
  return format === 'gif' ? 'Save GIF' : 'Save video';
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
