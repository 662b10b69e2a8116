import type { ExportFormat, ExportOptions } from '@shared/export/options';
import { useMemo, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Select } from '@/components/ui/Select';
import { UpdatingBadge } from '@/components/ui/UpdatingBadge';
import type { ExportBuild } from '../pipeline';
import { ImagesPreview } from './ImagesPreview';
import { PreviewFrame } from './PreviewFrame';
import { previewContent } from './previewContent';
import './documentPreview.css';

const SCREENS: [number, string][] = [
  [0, 'Desktop'],
  [768, 'Tablet (768 px)'],
  [390, 'Phone (390 px)'],
];

const VIEWS = [
  { reading: false, label: 'Source' },
  { reading: true, label: 'Reading view' },
];

interface DocumentPreviewProps {
  build: ExportBuild | null;
  format: ExportFormat;
  options: ExportOptions;
  building: boolean;
  error: string | null;
  /** The width at which web pages are shown; 0 is the pane's. */
  screen: number;
  onScreenChange: (width: number) => void;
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
          <span>Preview size</span>
          <Select
            aria-label="Preview device"
            className="document-preview-device"
            value={screen}
            onChange={(event) => onScreenChange(Number(event.target.value))}
          >
            {SCREENS.map(([width, text]) => (
              <option key={width} value={width}>
                {text}
              </option>
            ))}
          </Select>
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
