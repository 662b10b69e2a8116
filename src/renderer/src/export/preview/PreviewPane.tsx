import type { ExportFormat, ExportOptions } from '@shared/export/options';
import type { PublishTarget } from '@shared/publish';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { useSettings } from '@/stores/settings';
import type { ExportBuild } from '../pipeline';
import { ArticlePreview } from '../publish/ArticlePreview';
import type { PublishPreview } from '../publish/PublishDialog';
import { DocumentPreview } from './DocumentPreview';
import { PagesPreview } from './PagesPreview';
import { previewNote, publishNote, renderedNote } from './previewNote';
import { GifPreview, VideoPreview } from './RenderedPreviews';
import { useExportBuild } from './useExportBuild';
import './previewPane.css';

const USUAL_STEPS = 5;
const WITHOUT_SCOPE_BAR: ExportFormat[] = ['demo', 'video', 'gif'];

interface PreviewPaneProps {
  guideId: string;
  options: ExportOptions;
  /** `article` is set while the guide would go to NinjaOne as an article. */
  publishing: { target: PublishTarget | null; article: PublishPreview | null };
  /** A video or GIF rendered in full, shown in place of the quick preview. */
  rendered?: ExportBuild;
}

/** Shows what an export with these options will look like. */
export function PreviewPane({
  guideId,
  options,
  publishing: { target, article },
  rendered,
}: PreviewPaneProps) {
  const previewSteps = Math.max(
    1,
    useSettings(({ settings }) => settings.general.previewPdfSteps) || USUAL_STEPS,
  );
  const [fullPreview, setFullPreview] = useState(false);
  const [screen, setScreen] = useState(0);
  const articleImages = useSettings(({ settings }) => settings.publish.ninjaone.images === 'kept');
  const offersFull = options.format === 'pdf' || article !== null;
  const full = fullPreview && offersFull;
  const limit = full || options.format === 'demo' ? undefined : previewSteps;
  const { latest, error, building } = useExportBuild(
    guideId,
    options,
    limit,
    article !== null && !articleImages,
  );
  // A build is never shown as another format than its own.
  const format = latest?.format ?? options.format;
  const shown = { build: latest?.build ?? null, building, error };
  const screenChoice = { screen, onScreenChange: setScreen };
  const warnings = (rendered ?? latest?.build)?.warnings ?? [];
  const note = rendered ? renderedNote(options.format) : previewNote(options.format, previewSteps, full);

  return (
    <div className="preview-pane">
      {!WITHOUT_SCOPE_BAR.includes(options.format) && (
        <section
          aria-label="Preview scope"
          className={full ? 'preview-scope preview-scope-full' : 'preview-scope'}
        >
          <p>
            <strong>{full ? 'Full guide preview' : `Quick preview · up to ${previewSteps} steps`}</strong>
            {full
              ? 'Showing the entire guide. Larger guides may take longer to render.'
              : `Limited to the first ${previewSteps} steps for speed. This does not limit your saved export.`}
          </p>
          {offersFull && (
            <Button aria-pressed={fullPreview} onClick={() => setFullPreview(!fullPreview)}>
              {fullPreview ? 'Show quick preview' : 'Preview full guide'}
            </Button>
          )}
        </section>
      )}
      <div className="preview-view">
        {rendered && options.format === 'gif' ? (
          <GifPreview bytes={rendered.files[0]!.data as Uint8Array} duration={rendered.duration} />
        ) : rendered ? (
          <VideoPreview built={rendered} />
        ) : article ? (
          <ArticlePreview {...shown} {...screenChoice} article={article} images={articleImages} />
        ) : format === 'pdf' || format === 'docx' ? (
          <PagesPreview {...shown} />
        ) : (
          <DocumentPreview key={format} {...shown} format={format} {...screenChoice} options={options} />
        )}
      </div>
      {warnings.length > 0 && <p className="preview-warnings">{warnings.join(' ')}</p>}
      <p className="preview-note">{target ? publishNote(article !== null) : note}</p>
    </div>
  );
}
