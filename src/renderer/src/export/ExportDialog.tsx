import { type ExportFormat, type ExportOptions, formatInfo } from '@shared/export/options';
import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { DialogShell } from '@/components/ui/DialogShell';
import { IconButton } from '@/components/ui/IconButton';
import { DesignStudio } from '@/designer/lazyStudio';
import { ExportFooter } from './ExportFooter';
import { lastFormat, lastOptions, rememberFormat } from './exportOptions';
import { createExportRun, videoReady } from './exportRun';
import { FormatGrid } from './FormatGrid';
import { DesignSection } from './options/DesignSection';
import { hasDesign, OptionsPanel } from './options/OptionsPanel';
import { Presets } from './options/Presets';
import { presetOptions } from './options/storedPresets';
import { WatermarkSection } from './options/WatermarkSection';
import { PreviewPane } from './preview/PreviewPane';
import { usePublishPanel } from './publish/usePublishPanel';
import { useGuideDesign } from './useGuideDesign';
import { useStayOpen } from './useStayOpen';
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
  const { status, start, cancel, reset, renderedVideo } = useStore(run);
  const rendered = videoReady({ renderedVideo }, options);
  const running = status.phase === 'running';
  const { format, templateId } = options;

  const changeOptions = (change: (now: ExportOptions) => ExportOptions) => {
    setOptions(change);
    reset();
  };
  const set = (patch: Partial<ExportOptions>) => changeOptions((now) => ({ ...now, ...patch }));
  const publishing = usePublishPanel(guideId, options, changeOptions);
  const locked = running || publishing.busy;
  const makesFile = !publishing.target || (publishing.target === 'ninjaone' && hasDesign(format));
  const chooseFormat = (chosen: ExportFormat) => {
    publishing.close();
    changeOptions((now) => ({ ...lastOptions(chosen), templateId: now.templateId }));
    rememberFormat(chosen);
  };
  const { templates, chooseTemplate, afterStudio } = useGuideDesign(guideId, set);
  const [studioTab, setStudioTab] = useState<'cover' | 'watermark' | null>(null);

  useEffect(() => cancel, [cancel]);
  useStayOpen(locked);

  const close = () => {
    if (publishing.busy) publishing.cancel();
    else if (!running) onClose();
  };

  return (
    <DialogShell label="Export guide" onClose={close} variant="large" className="export-dialog">
      <div className="export-header">
        <h2>Export “{title || 'Untitled'}”</h2>
        <IconButton label="Close" disabled={locked} onClick={onClose}>
          <X />
        </IconButton>
      </div>
      {/* While its controls are locked, the keyboard needs the column itself to scroll it. */}
      <div className="export-column" tabIndex={locked ? 0 : undefined}>
        <fieldset disabled={locked} className="export-settings">
          <h3>Download</h3>
          <FormatGrid value={publishing.target ? null : format} onChange={chooseFormat} />
          {!publishing.target && <p>{formatInfo(format).description}</p>}
          {publishing.area}
          {makesFile && (
            <>
              {publishing.target && <h3>File settings</h3>}
              <Presets
                options={options}
                onApply={(preset) => changeOptions((now) => presetOptions(preset, now))}
              />
              {hasDesign(format) && (
                <WatermarkSection
                  design={templates.find(({ id }) => id === templateId)}
                  onEdit={() => setStudioTab('watermark')}
                />
              )}
              <OptionsPanel
                o={options}
                set={set}
                design={
                  <DesignSection
                    templates={templates}
                    value={templateId}
                    onChange={chooseTemplate}
                    onCustomize={() => setStudioTab('cover')}
                  />
                }
              />
            </>
          )}
        </fieldset>
      </div>
      <PreviewPane guideId={guideId} options={options} publishing={publishing} rendered={rendered} />
      <ExportFooter
        status={status}
        format={format}
        publishing={publishing.busy}
        onExport={publishing.target ? undefined : () => void start(options)}
        onDiscard={rendered && !publishing.target ? reset : undefined}
        onCancel={publishing.busy ? publishing.cancel : cancel}
        onClose={onClose}
      />
      {studioTab && (
        <DesignStudio
          guideId={guideId}
          templateId={templateId}
          initialTab={studioTab}
          onClose={(id) => {
            setStudioTab(null);
            afterStudio(id);
          }}
        />
      )}
    </DialogShell>
  );
}
