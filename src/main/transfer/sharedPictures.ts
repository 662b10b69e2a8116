import { createHash } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import { isBlur } from '@shared/annotations';
import { type HiddenArea, hiddenAreas } from '@shared/annotations/hiddenAreas';
import type { PackageStep } from '@shared/transfer/package/guidePackage';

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
  const ending = `-${digest(areas.sort().join())}.${/\.jpe?g$/i.test(picture) ? 'jpg' : 'png'}`;
  return picture.endsWith(ending) ? picture : digest(picture) + ending;
}

const croppedAreas = ({ crop, annotations }: PackageStep) =>
  hiddenAreas({ crop, annotations: annotations.filter((mark) => !isBlur(mark)) });

/**
 * The steps of a shared guide that comes back, with what stayed here: the picture without burned areas, where it still
 * shows no more than it did, the picture before it, its text, and what the capture noted. Blurs that somebody removed
 * there are not missing: the library keeps what it hides.
 */
export function withWhatStayed(steps: readonly PackageStep[], here: readonly PackageStep[]): PackageStep[] {
  const known = new Map<string, PackageStep[]>();
  for (const step of here) {
    const picture = step.imagePath ?? '';
    const names = picture ? [picture, burnedName(picture, hiddenAreas(step))] : [];
    for (const key of new Set([picture, ...names.map(digest)]))
      known.set(key, [...(known.get(key) ?? []), step]);
  }
  return steps.map((step) => {
    const sent = step.imagePath ?? '';
    const same = known.get(sent) ?? known.get(sent.slice(0, sent.lastIndexOf('-'))) ?? [];
    // Copies of a step show one picture.
    const own = same.find(({ createdAt }) => createdAt === step.createdAt) ?? (sent ? same[0] : undefined);
    if (!own || (own.crop && !isDeepStrictEqual(croppedAreas(step), croppedAreas(own)))) return step;
    const { imagePath, originalImagePath, capture, ocrText, ocrWords } = own;
    return { ...step, imagePath, originalImagePath, capture, ocrText, ocrWords };
  });
}
