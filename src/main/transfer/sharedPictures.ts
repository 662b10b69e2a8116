import { createHash } from 'node:crypto';
import { type Annotation, type BlurMark, isBlur } from '@shared/annotations';
import { isWhole } from '@shared/annotations/parts';
import type { PackageStep } from '@shared/transfer/package/guidePackage';

const digest = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 32);

export function blursOf(marks: readonly Annotation[]): BlurMark[] {
  return marks.filter(isBlur).filter(isWhole);
}

/**
 * What a picture is called once these blurs are burned into it. The name tells which picture it was and which blurs they
 * are, so that sharing it again changes nothing, and the library that it came from knows it again.
 */
export function burnedName(picture: string, blurs: readonly BlurMark[]): string {
  if (blurs.length === 0) return picture;
  const areas = blurs.map(({ x, y, width, height, mode }) => [x, y, width, height, mode ?? 'blur'].join(' '));
  const ending = `-${digest(areas.sort().join())}.${/\.jpe?g$/i.test(picture) ? 'jpg' : 'png'}`;
  return picture.endsWith(ending) ? picture : digest(picture) + ending;
}

/**
 * The steps of a shared guide that comes back, with what stayed here: the picture without burned blurs, where the step
 * still has the same ones, the picture before it, and what the capture noted.
 */
export function withWhatStayed(steps: readonly PackageStep[], here: readonly PackageStep[]): PackageStep[] {
  const known = new Map<string, PackageStep[]>();
  for (const step of here) {
    if (!step.imagePath) continue;
    for (const key of [step.imagePath, digest(step.imagePath)])
      known.set(key, [...(known.get(key) ?? []), step]);
  }
  return steps.map((step) => {
    const sent = step.imagePath ?? '';
    const same = known.get(sent) ?? known.get(sent.slice(0, sent.lastIndexOf('-'))) ?? [];
    // Copies of a step show one picture.
    const own = same.find(({ createdAt }) => createdAt === step.createdAt) ?? same[0];
    if (!own?.imagePath || burnedName(own.imagePath, blursOf(step.annotations)) !== sent) return step;
    const { imagePath, originalImagePath, capture } = own;
    return { ...step, imagePath, originalImagePath, capture };
  });
}
