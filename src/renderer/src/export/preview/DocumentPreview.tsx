import type { ExportFormat, ExportOptions } from '@shared/export/options';
import { useMemo, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { UpdatingBadge } from '@/components/ui/UpdatingBadge';
import type { ExportBuild } from '../pipeline';
import { ImagesPreview } from './ImagesPreview';
import { PreviewFrame } from './PreviewFrame';
import { previewContent } from './previewContent';
import { type ScreenChoice, ScreenSelect } from './ScreenSelect';
import './documentPreview.css';

const VIEWS = [
  { reading: false, label: 'Source' },
  { reading: true, label: 'Reading view' },
];

interface DocumentPreviewProps extends ScreenChoice {
  build: ExportBuild | null;
  format: ExportFormat;
  options: ExportOptions;
  building: boolean;
  error: string | null;
}

/** The build as a web page, as text or as its pictures. */
export function DocumentPreview(props: DocumentPreviewProps) {
  const { build, format, options, building, error, screen, onScreenChange } = props;
  const [reading, setReading] = useState(false);
  const webPage = format === 'html' || format === 'demo';
  const content = useMemo(
    () => build && previewContent(build, format, options, reading),
    [build, format, options, reading],
  );

  return (
    <div className="document-preview">
      {format === 'markdown' && (
        <div className="document-preview-tools">
          {VIEWS.map(({ reading: reads, label }) => (
            <Button
              key={label}
              variant={reads === reading ? 'secondary' : 'ghost'}
              aria-pressed={reads === reading}
              onClick={() => setReading(reads)}
            >
              {label}
            </Button>
          ))}
          <span>Wiki rendering may vary.</span>
        </div>
      )}
      {webPage && (
        <div className="document-preview-tools">
          <ScreenSelect screen={screen} onScreenChange={onScreenChange} />
        </div>
      )}
      {error && (
        <p role="alert" className="document-preview-error">
          {error}
        </p>
      )}
      {content?.kind === 'page' && (
        <PreviewFrame
          html={content.html}
          scripts={content.scripts}
          width={webPage && screen ? screen : undefined}
        />
      )}
      {build && content?.kind === 'images' && <ImagesPreview build={build} format={format} />}
      {content?.kind === 'text' && (
        <pre
          // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by key
          tabIndex={0}
        >
          {content.text}
        </pre>
      )}
      {building && (
        <div className="document-preview-updating">
          <UpdatingBadge />
        </div>
      )}
    </div>
  );
}
