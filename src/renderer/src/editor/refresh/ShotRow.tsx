import type { RefreshShot } from '@shared/guideme/refresh';
import { ArrowRight } from 'lucide-react';
import { Checkbox } from '@/components/ui/Checkbox';
import { Pill } from '@/components/ui/Pill';
import { Spinner } from '@/components/ui/Spinner';

interface ShotRowProps {
  shot: RefreshShot;
  /** The addresses of the old and the new screenshot. */
  before: string | null;
  now: string;
  /** Undefined until the screenshots are compared. */
  changed: boolean | undefined;
  chosen: boolean;
  onChoose: (chosen: boolean) => void;
}

export function ShotRow({ shot, before, now, changed, chosen, onChoose }: ShotRowProps) {
  const { number, title, width, height } = shot;
  return (
    <li aria-label={`Step ${number}`} className="refresh-review-shot" data-chosen={chosen}>
      <div className="refresh-review-heading">
        <Checkbox
          aria-label={`Use the new screenshot for step ${number}`}
          checked={chosen}
          onChange={onChoose}
        >
          {number}. {title || 'Untitled step'}
        </Checkbox>
        {changed === undefined ? (
          <Spinner />
        ) : (
          <Pill tone={changed ? 'attention' : 'neutral'}>{changed ? 'Changed' : 'Looks the same'}</Pill>
        )}
        {!shot.found && <Pill tone="neutral">Taken by hand</Pill>}
      </div>
      <div className="refresh-review-pair">
        <Picture src={before} alt={`Old screenshot for step ${number}`} caption="Before" />
        <ArrowRight />
        <Picture src={now} alt={`New screenshot for step ${number}`} caption={`Now · ${width}×${height}`} />
      </div>
    </li>
  );
}

function Picture({ src, alt, caption }: { src: string | null; alt: string; caption: string }) {
  return (
    <figure>
      <div className="refresh-review-picture">{src && <img src={src} alt={alt} loading="lazy" />}</div>
      <figcaption>{caption}</figcaption>
    </figure>
  );
}
