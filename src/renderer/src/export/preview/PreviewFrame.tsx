import { useEffect, useState } from 'react';
import { attempt } from '@/lib/actions';

interface PreviewFrameProps {
  html: string | Uint8Array;
  scripts: boolean;
  /** In pixels; as wide as the pane when not given. */
  width?: number;
}

/** A generated page, kept apart from the application. */
export function PreviewFrame({ html, scripts, width }: PreviewFrameProps) {
  const [address, setAddress] = useState<string | null>(null);

  useEffect(() => {
    let current = true;
    void attempt(async () => {
      const stored = await api.export.preview(html);
      if (current) setAddress(stored);
    });
    return () => {
      current = false;
    };
  }, [html]);

  return (
    address && (
      <iframe
        key={address}
        title="Export preview"
        src={address}
        sandbox={scripts ? 'allow-scripts' : ''}
        className="preview-frame"
        style={{ width: width ?? '100%' }}
      />
    )
  );
}
