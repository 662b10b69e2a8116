import { createHash } from 'node:crypto';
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

/**
 * The steps of a shared guide that comes back, with what stayed here: the picture without burned blurs, where the step
 * still has the same ones and the same crop, the picture before it, its text, and what the capture noted.
 */
export function withWhatStayed(steps: readonly PackageStep[], here: readonly PackageStep[]): PackageStep[] {
  const known = new Map<string, PackageStep[]>();
  for (const step of here) {
    const picture = step.imagePath ?? '';
    for (const key of new Set([picture, picture && digest(picture)]))
      known.set(key, [...(known.get(key) ?? []), step]);
  }
  return steps.map((step) => {
    const sent = step.imagePath ?? '';
    const same = known.get(sent) ?? known.get(sent.slice(0, sent.lastIndexOf('-'))) ?? [];
    // Copies of a step show one picture.
    const own = same.find(({ createdAt }) => createdAt === step.createdAt) ?? (sent ? same[0] : undefined);
    if (!own || (sent && burnedName(own.imagePath!, hiddenAreas(step)) !== sent)) return step;
    const { imagePath, originalImagePath, capture, ocrText, ocrWords } = own;
    return { ...step, imagePath, originalImagePath, capture, ocrText, ocrWords };
  });
}
