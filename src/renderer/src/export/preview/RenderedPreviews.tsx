import type { Size } from '@shared/geometry';
import { useEffect, useState } from 'react';
import { toast } from '@/components/dialogs';
import type { ExportBuild } from '../pipeline';
import './renderedPreviews.css';

function useObjectUrl(bytes: Uint8Array, type: string): string | undefined {
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    const made = URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type }));
    setUrl(made);
    return () => URL.revokeObjectURL(made);
  }, [bytes, type]);
  return url;
}

const megabytes = ({ length }: Uint8Array) => `${(length / 1024 / 1024).toFixed(1)} MB`;
const dimensions = ({ width, height }: Size) => `${width} × ${height}`;

function minutes(duration: number): string {
  const seconds = Math.round(duration);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

export function GifPreview({ bytes, duration }: { bytes: Uint8Array; duration?: number }) {
  const url = useObjectUrl(bytes, 'image/gif');
  const [size, setSize] = useState<Size>();
  const facts = [
    size && dimensions(size),
    duration && `${duration.toFixed(1)}s per loop`,
    megabytes(bytes),
    'GIF',
  ];
  return (
    <section aria-label="Full GIF preview" className="rendered-preview">
      <img
        src={url}
        alt="GIF preview"
        onLoad={({ currentTarget: gif }) => setSize({ width: gif.naturalWidth, height: gif.naturalHeight })}
      />
      <p>{facts.filter(Boolean).join(' · ')}</p>
    </section>
  );
}

export function VideoPreview({ built }: { built: ExportBuild }) {
  const bytes = built.files.find(({ path }) => path === built.main)!.data as Uint8Array;
  const url = useObjectUrl(bytes, 'video/mp4');
  const [metadata, setMetadata] = useState<string[]>([]);
  return (
    <section aria-label="Video preview" className="rendered-preview rendered-preview-video">
      {/* biome-ignore lint/a11y/useMediaCaption: the captions are part of the picture */}
      <video
        src={url}
        aria-label="Rendered video"
        controls
        playsInline
        preload="metadata"
        onLoadedMetadata={({ currentTarget: { duration, videoWidth, videoHeight } }) =>
          setMetadata([minutes(duration), dimensions({ width: videoWidth, height: videoHeight })])
        }
        onError={() => toast('The video could not be played. Try rendering it again.', 'error')}
      />
      <p>{[...metadata, megabytes(bytes), 'MP4'].join(' · ')}</p>
    </section>
  );
}
