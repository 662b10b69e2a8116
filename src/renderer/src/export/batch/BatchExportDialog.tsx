import type { ExportOptions } from '@shared/export/options';
import type { DocumentTemplate } from '@shared/export/template';
import { BUILT_IN_TEMPLATES } from '@shared/export/template/builtInTemplates';
import { type PublishTarget, targetLabel } from '@shared/publish';
import { useEffect, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Modal } from '@/components/ui/Modal';
import { Notice } from '@/components/ui/Notice';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { lastOptions } from '../exportOptions';
import { FormatGrid } from '../FormatGrid';
import { DesignSection } from '../options/DesignSection';
import { OptionsPanel } from '../options/OptionsPanel';
import { Presets } from '../options/Presets';
import { Note } from '../options/rows';
import { presetOptions } from '../options/storedPresets';
import { TargetButtons } from '../publish/TargetButtons';
import { keptOffText } from '../site/GuideScope';
import { useStayOpen } from '../useStayOpen';
import { BatchDone, BatchRunning } from './BatchStatus';
import type { BatchGuide } from './runBatch';
import { useBatchRun } from './useBatchRun';
import { useKeptOff } from './useKeptOff';
import './batchExportDialog.css';

interface BatchExportDialogProps {
  guides: readonly BatchGuide[];
  onClose: () => void;
}

/** Exports several guides into one folder with one set of options, or publishes them. */
export function BatchExportDialog({ guides, onClose }: BatchExportDialogProps) {
  const [options, setOptions] = useState(() => lastOptions('pdf'));
  const [designs, setDesigns] = useState<readonly DocumentTemplate[]>(BUILT_IN_TEMPLATES);
  const [target, setTarget] = useState<PublishTarget | null>(null);
  const keptOff = useKeptOff(guides, target === 'wordpress');
  const { state, start, cancel } = useBatchRun(guides);
  const running = state.phase === 'running';
  const close = running ? cancel : onClose;
  useStayOpen(running);
  const count = plural(guides.length, 'guide');
  const set = (patch: Partial<ExportOptions>) => setOptions((now) => ({ ...now, ...patch }));

  useEffect(() => {
    // On failure the built-in designs stay listed.
    api.designs.list().then(setDesigns, () => {});
  }, []);

  const footer =
    state.phase === 'done' ? (
      <>
        {state.folder && (
          <Button onClick={() => attempt(() => api.export.open(state.folder))}>Open folder</Button>
        )}
        <Button variant="primary" onClick={onClose}>
          Done
        </Button>
      </>
    ) : (
      <>
        <Button key={state.phase} onClick={close}>
          Cancel
        </Button>
        <Button variant="primary" disabled={running} onClick={() => void start(options, target)}>
          {target ? 'Publish' : 'Export'} {count}
        </Button>
      </>
    );

  return (
    <Modal title={`Export ${count}`} width={600} onClose={close} footer={footer}>
      {state.phase === 'setup' && (
        <div className="batch-setup">
          <FormatGrid
            value={target ? null : options.format}
            onChange={(format) => {
              setTarget(null);
              setOptions({ ...lastOptions(format), templateId: options.templateId });
            }}
          />
          <TargetButtons title="Connected integrations" value={target} onChoose={setTarget} />
          {target ? (
            <>
              {keptOff.length > 0 && (
                <Notice tone="warning" role="status">
                  {keptOffText(keptOff, 'published too')}
                </Notice>
              )}
              <p>
                Publish {count} to {targetLabel(target)} using your saved integration settings. Previously
                published guides are updated in place. You can cancel between guides; completed publications
                are kept.
              </p>
            </>
          ) : (
            <>
              <Presets options={options} onApply={(preset) => setOptions(presetOptions(preset, options))} />
              <OptionsPanel
                o={options}
                set={set}
                design={
                  <DesignSection
                    templates={designs}
                    value={options.templateId}
                    onChange={(templateId) => set({ templateId })}
                  />
                }
              />
              <Note>
                These settings apply to every selected guide. Each guide becomes its own file (or folder) in
                the folder you pick. Existing files are kept; new ones get a number.
              </Note>
            </>
          )}
        </div>
      )}
      {running && <BatchRunning guides={guides} {...state} publishing={target !== null} />}
      {state.phase === 'done' && <BatchDone {...state} publishing={target !== null} />}
    </Modal>
  );
}
