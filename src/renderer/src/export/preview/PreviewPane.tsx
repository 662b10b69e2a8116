import type { ExportFormat, ExportOptions } from '@shared/export/options';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { useSettings } from '@/stores/settings';
import { DocumentPreview } from './DocumentPreview';
import { PagesPreview } from './PagesPreview';
import { previewNote } from './previewNote';
import { useExportBuild } from './useExportBuild';
import './previewPane.css';

const USUAL_STEPS = 5;
const WITHOUT_SCOPE_BAR: ExportFormat[] = ['demo', 'video', 'gif'];

interface PreviewPaneProps {
  guideId: string;
  options: ExportOptions;
}

/** Shows what an export with these options will look like. */
export function PreviewPane({ guideId, options }: PreviewPaneProps) {
  const steps = Math.max(1, useSettings(({ settings }) => settings.general.previewPdfSteps) || USUAL_STEPS);
  const [whole, setWhole] = useState(false);
  const full = whole && options.format === 'pdf';
  const limit = full || options.format === 'demo' ? undefined : steps;
  const { latest, error, building } = useExportBuild(guideId, options, limit);
  // A build is never shown as another format than its own.
  const format = latest?.format ?? options.format;
  const shown = { build: latest?.build ?? null, building, error };
  const warnings = latest?.build.warnings ?? [];

  return (
    <div className="preview-pane">
      {!WITHOUT_SCOPE_BAR.includes(options.format) && (
        <section
          aria-label="Preview scope"
          className={full ? 'preview-scope preview-scope-full' : 'preview-scope'}
        >
          <p>
            <strong>{full ? 'Full guide preview' : `Quick preview · up to ${steps} steps`}</strong>
            {full
              ? 'Showing the entire guide. Larger guides may take longer to render.'
              : `Limited to the first ${steps} steps for speed. This does not limit your saved export.`}
          </p>
          {options.format === 'pdf' && (
            <Button aria-pressed={whole} onClick={() => setWhole(!whole)}>
              {whole ? 'Show quick preview' : 'Preview full guide'}
            </Button>
          )}
        </section>
      )}
      <div className="preview-view">
        {format === 'pdf' ? (
          <PagesPreview {...shown} />
        ) : (
          <DocumentPreview key={format} {...shown} format={format} options={options} />
        )}
      </div>
      {warnings.length > 0 && <p className="preview-warnings">{warnings.join(' ')}</p>}
      <p className="preview-note">{previewNote(options.format, steps, full)}</p>
    </div>
  );
}
