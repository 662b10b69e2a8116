import { createHash } from 'node:crypto';
import { isBlur } from '@shared/annotations';
import { isWhole } from '@shared/annotations/parts';
import type { Rect } from '@shared/geometry';
import type { PackageStep } from '@shared/transfer/package/guidePackage';

import type { HiddenArea } from './burnBlurs';

const digest = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 32);

/** Pictures are smaller. */
const FAR = 100_000;

/** What a picture holds and the step does not show: what lies under its blurs and outside its crop. */
export function hiddenAreas({ annotations, crop }: Pick<PackageStep, 'annotations' | 'crop'>): HiddenArea[] {
  return [...annotations.filter(isBlur).filter(isWhole), ...(crop ? outside(crop) : [])];
}

export function outside({ x, y, width, height }: Rect): HiddenArea[] {
  const [left, top, right, bottom] = [
    Math.floor(x),
    Math.floor(y),
    Math.ceil(x + width),
    Math.ceil(y + height),
  ];
  return [
    { x: 0, y: 0, width: FAR, height: top },
    { x: 0, y: bottom, width: FAR, height: FAR },
    { x: 0, y: 0, width: left, height: FAR },
    { x: right, y: 0, width: FAR, height: FAR },
  ]
    .filter((area) => area.width > 0 && area.height > 0)
    .map((area) => ({ ...area, mode: 'solid' }));
}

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
    if (!step.imagePath) continue;
    for (const key of [step.imagePath, digest(step.imagePath)])
      known.set(key, [...(known.get(key) ?? []), step]);
  }
  return steps.map((step) => {
    const sent = step.imagePath ?? '';
    const same = known.get(sent) ?? known.get(sent.slice(0, sent.lastIndexOf('-'))) ?? [];
    // Copies of a step show one picture.
    const own = same.find(({ createdAt }) => createdAt === step.createdAt) ?? same[0];
    if (!own?.imagePath || burnedName(own.imagePath, hiddenAreas(step)) !== sent) return step;
    const { imagePath, originalImagePath, capture, ocrText, ocrWords } = own;
    return { ...step, imagePath, originalImagePath, capture, ocrText, ocrWords };
  });
}
