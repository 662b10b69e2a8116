import type { RefreshProposal } from '@shared/guideme/refresh';
import type { StepPicture } from '@shared/stepPicture';
import { ArrowRight } from 'lucide-react';
import { StepImage } from '@/components/stepImage/StepImage';
import { Checkbox } from '@/components/ui/Checkbox';
import { Pill } from '@/components/ui/Pill';
import { Spinner } from '@/components/ui/Spinner';
import { useNearView } from '@/lib/useNearView';

interface ShotRowProps {
  shot: RefreshProposal;
  /** The step with its old screenshot. */
  before: StepPicture | undefined;
  /** Undefined until the screenshots are compared. */
  changed: boolean | undefined;
  chosen: boolean;
  onChoose: (chosen: boolean) => void;
}

export function ShotRow({ shot, before, changed, chosen, onChoose }: ShotRowProps) {
  const { number, title, width, height, picture, unsure } = shot;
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
        {unsure && <Pill tone="attention">This step’s blurs need a look</Pill>}
      </div>
      <div className="refresh-review-pair">
        <Picture picture={before} alt={`Old screenshot for step ${number}`} caption="Before" />
        <ArrowRight />
        <Picture
          picture={picture}
          alt={`New screenshot for step ${number}`}
          caption={`Now · ${width}×${height}`}
        />
      </div>
    </li>
  );
}

interface PictureProps {
  picture: StepPicture | null | undefined;
  alt: string;
  caption: string;
}

function Picture({ picture, alt, caption }: PictureProps) {
  const { ref, near } = useNearView();
  return (
    <figure>
      <div ref={ref} className="refresh-review-picture">
        {near && picture && <StepImage step={picture} alt={alt} />}
      </div>
      <figcaption>{caption}</figcaption>
    </figure>
  );
}
