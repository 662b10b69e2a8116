import type { StepPicture } from '@shared/stepPicture';
import { useNearView } from '@/lib/useNearView';
import { StepImage } from './StepImage';
import './stepThumbnail.css';

interface StepThumbnailProps {
  picture: StepPicture | null;
  /** Gives the box its size. */
  className: string;
}

/** A step's screenshot in a row of a list. It is drawn once the row is about to be seen. */
export function StepThumbnail({ picture, className }: StepThumbnailProps) {
  const { ref, near } = useNearView();
  return (
    <span ref={ref} className={`step-thumbnail ${className}`}>
      {near && picture && <StepImage step={picture} alt="" />}
    </span>
  );
}
