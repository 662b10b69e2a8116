import { createHash } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import { isBlur } from '@shared/annotations';
import { type HiddenArea, hiddenAreas } from '@shared/annotations/hiddenAreas';
import type { PackageStep } from '@shared/transfer/package/guidePackage';
import { arrivalOf } from './insertSteps';
import { withLinks } from './linksHere';
import { originOfPicture } from './pictureOrigin';

const digest = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 32);

/**
 * What a picture is called once these areas are hidden in it for good. The name tells which picture it was and which
 * areas they are, so that sharing it again changes nothing, and the library that it came from knows it again.
 */
export function burnedName(picture: string, hidden: readonly HiddenArea[]): string {
  if (hidden.length === 0) return picture;
  const areas = hidden.map(({ x, y, width, height, mode }) =>
    [x, y, width, height, mode ?? 'blur'].join(' '),
  );
  return `${originOfPicture(picture)}-${digest(areas.sort().join())}.${/\.jpe?g$/i.test(picture) ? 'jpg' : 'png'}`;
}

const croppedAreas = ({ crop, annotations }: PackageStep) =>
  hiddenAreas({ crop, annotations: annotations.filter((mark) => !isBlur(mark)) });

interface Returned {
  steps: PackageStep[];
  /** Those whose pictures stay as they are here. */
  kept: PackageStep[];
}

/**
 * The steps of a shared guide that comes back, with what stayed here: the links to reusable steps, the picture without
 * burned areas, where it still shows no more than it did, the picture before it, its text, and what the capture noted. Where
 * somebody turned or replaced the picture, nothing tells what a blur hides there that was made here since. Then the picture
 * here stays.
 */
export function withWhatStayed(steps: readonly PackageStep[], here: readonly PackageStep[]): Returned {
  const arrival = arrivalOf(steps, here, ({ id }) => id);
  const { known } = arrival;
  const kept: PackageStep[] = [];
  const returned = withLinks(steps, here, arrival).map((step) => {
    const own = known.get(step.id)?.here;
    if (!own?.imagePath || !step.imagePath) return step;
    const { imagePath, originalImagePath, capture, ocrText, ocrWords, annotations, crop, click } = own;
    const stayed = { imagePath, originalImagePath, capture, ocrText, ocrWords };
    const given = new Set([...step.annotations.map(({ id }) => id), ...(step.knownBlurs ?? [])]);
    const missing = annotations.filter((mark) => isBlur(mark) && !given.has(mark.id));
    if (originOfPicture(step.imagePath) !== originOfPicture(imagePath)) {
      if (missing.length === 0) return step;
      kept.push(step);
      return { ...step, ...stayed, annotations, crop, click };
    }
    if (!crop || isDeepStrictEqual(croppedAreas(step), croppedAreas(own))) return { ...step, ...stayed };
    return { ...step, annotations: [...step.annotations, ...missing] };
  });
  return { steps: returned, kept };
}
