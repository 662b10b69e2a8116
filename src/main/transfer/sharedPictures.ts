import { createHash } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import { isBlur } from '@shared/annotations';
import { type HiddenArea, hiddenAreas } from '@shared/annotations/hiddenAreas';
import { type Turned, turnedBack } from '@shared/annotations/imageTransform';
import type { HiddenPicture, PackageStep } from '@shared/transfer/package/guidePackage';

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
 * Names the pictures that the shared one was made of, without what they hide. Libraries keep a blur on all turned forms
 * of its picture. To have them keep it on the burned one too, that counts as turned there and back.
 */
export function formsOf({ imagePath, hidden = [] }: PackageStep, shared: string | null): HiddenPicture[] {
  const forms = hidden.map(({ picture, turned }) => ({ picture, turned }));
  if (imagePath && shared && shared !== imagePath) {
    const between = `${digest(shared)}.png`;
    const there: Turned = { picture: imagePath, turn: 'flip-horizontal', size: { width: 1, height: 1 } };
    forms.unshift(
      { picture: shared, turned: turnedBack(there, between) },
      { picture: between, turned: there },
    );
  }
  return forms.filter(({ turned }) => turned).map((form) => ({ ...form, blurs: [], uncovered: [] }));
}

/** The step's picture, and those that it was made of without a turn. */
function samePictures({ imagePath, hidden = [] }: PackageStep): Set<string> {
  const turned = new Map(hidden.map((on) => [on.picture, on.turned]));
  const same = new Set([imagePath ?? '']);
  // Grows while the loop runs.
  for (const picture of same) {
    const back = turned.get(picture);
    const there = back && turned.get(back.picture);
    if (there && isDeepStrictEqual(turnedBack(there, back.picture), back)) same.add(there.picture);
  }
  return same;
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
    const same = [...samePictures(step)].flatMap(
      (sent) => known.get(sent) ?? known.get(sent.slice(0, sent.lastIndexOf('-'))) ?? [],
    );
    // Copies of a step show one picture.
    const own =
      same.find(({ createdAt }) => createdAt === step.createdAt) ?? (step.imagePath ? same[0] : undefined);
    if (!own || (own.crop && !isDeepStrictEqual(croppedAreas(step), croppedAreas(own)))) return step;
    const { imagePath, originalImagePath, capture, ocrText, ocrWords } = own;
    return { ...step, imagePath, originalImagePath, capture, ocrText, ocrWords, hidden: undefined };
  });
}
