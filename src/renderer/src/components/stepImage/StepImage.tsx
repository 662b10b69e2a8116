import { isAnnotation } from '@shared/annotations';
import { frameBox } from '@shared/annotations/imageLook';
import type { Size } from '@shared/geometry';
import type { StepPicture } from '@shared/stepPicture';
import { useMemo, useState } from 'react';
import { AnnotatedImage } from '@/annotate/AnnotatedImage';
import { assetUrlFor, stepImageUrl } from '@/lib/imageAddresses';
import { Button } from '../ui/Button';
import { useSteadyImage } from './useSteadyImage';
import './stepImage.css';

interface StepImageProps {
  step: StepPicture & { title?: string };
  /** Names the picture; the step's title otherwise. */
  alt?: string;
  /** The host's own rules for the box, such as the greatest height. */
  className?: string;
  /** Replaces the step's screenshot; offered when it cannot be loaded. */
  onReplace?: () => void;
}

/** A step's screenshot with its crop, colours, frame and marks, as exports show it. */
export function StepImage({ step, alt, className = '', onReplace }: StepImageProps) {
  const [retries, setRetries] = useState(0);
  const address = stepImageUrl(step);
  const url = address && `${address}&retry=${retries}`;
  const { shown, failed } = useSteadyImage(url, step.imagePath ?? '');
  const label = alt ?? (step.title || 'Step screenshot');

  if (!url) return null;
  if (failed) return <Unavailable onRetry={() => setRetries(retries + 1)} onReplace={onReplace} />;
  if (!shown)
    return <div role="img" aria-label={label} className={`step-image step-image-loading ${className}`} />;
  const framed = step.settings.frame.style !== 'none';
  return (
    <div className={`step-image ${framed ? 'step-image-framed' : ''} ${className}`}>
      <Picture step={step} url={shown.url} size={shown.size} label={label} />
    </div>
  );
}

/**
 * Wider than any window: the layout then shrinks the drawing to the room there is, and keeps its
 * proportions when the height is limited too.
 */
const ROOM = 20_000;

function Picture({ step, url, size, label }: { step: StepPicture; url: string; size: Size; label: string }) {
  const annotations = useMemo(() => step.annotations.filter(isAnnotation), [step.annotations]);
  const assetUrl = useMemo(() => assetUrlFor(step.guideId), [step.guideId]);
  const { imageLook, frame } = step.settings;
  const { outer } = frameBox(step.crop ?? { x: 0, y: 0, ...size }, frame);
  return (
    <AnnotatedImage
      imageUrl={url}
      {...size}
      annotations={annotations}
      crop={step.crop}
      assetUrl={assetUrl}
      size={{ width: ROOM, height: (ROOM * outer.height) / outer.width }}
      alt={label}
      look={imageLook}
      frame={frame}
    />
  );
}

function Unavailable({ onRetry, onReplace }: { onRetry: () => void; onReplace?: () => void }) {
  return (
    <div role="alert" aria-label="Screenshot unavailable" className="step-image-unavailable">
      <strong>This screenshot could not be loaded.</strong>
      <p>
        Try again, replace the image, or restore it from Settings → Backups. The step text and annotations are
        still kept.
      </p>
      <div className="step-image-actions">
        <Button onClick={onRetry}>Retry screenshot</Button>
        {onReplace && <Button onClick={onReplace}>Replace screenshot…</Button>}
      </div>
    </div>
  );
}
