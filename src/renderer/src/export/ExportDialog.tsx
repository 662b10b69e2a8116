import { formatInfo } from '@shared/export/options';
import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { DialogShell } from '@/components/ui/DialogShell';
import { IconButton } from '@/components/ui/IconButton';
import { ExportFooter } from './ExportFooter';
import { lastFormat, lastOptions, rememberFormat } from './exportOptions';
import { createExportRun } from './exportRun';
import { FormatGrid } from './FormatGrid';
import { PreviewPane } from './preview/PreviewPane';
import './exportDialog.css';

interface ExportDialogProps {
  guideId: string;
  title: string;
  onClose: () => void;
}

/** Turns one guide into a file, beside a preview of it. */
export function ExportDialog({ guideId, title, onClose }: ExportDialogProps) {
  const [options, setOptions] = useState(() => lastOptions(lastFormat()));
  const [run] = useState(() => createExportRun(guideId, title));
  const { status, start, cancel, reset } = useStore(run);
  const running = status.phase === 'running';
  const { format } = options;

  useEffect(() => cancel, [cancel]);

  const close = () => {
    if (!running) onClose();
  };

  return (
    <DialogShell label="Export guide" onClose={close} variant="large" className="export-dialog">
      <header className="export-header">
        <h2>Export “{title || 'Untitled'}”</h2>
        <IconButton label="Close" disabled={running} onClick={onClose}>
          <X />
        </IconButton>
      </header>
      <fieldset disabled={running} className="export-settings">
        <h3>Download</h3>
        <FormatGrid
          value={format}
          onChange={(chosen) => {
            setOptions({ ...lastOptions(chosen), templateId: options.templateId });
            rememberFormat(chosen);
            reset();
          }}
        />
        <p>{formatInfo(format).description}</p>
      </fieldset>
      <PreviewPane guideId={guideId} options={options} />
      <ExportFooter
        status={status}
        format={format}
        onExport={() => void start(options)}
        onCancel={cancel}
        onClose={onClose}
      />
    </DialogShell>
  );
}
