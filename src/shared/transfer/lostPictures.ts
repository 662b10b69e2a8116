import { plural } from '../plural';
import { type PackageStep, pictureNames } from './package/guidePackage';

const NAMED = 5;

export const placeOf = ({ title }: Pick<PackageStep, 'title'>, guide: string): string =>
  `“${title || 'Untitled step'}” in “${guide}”`;

/** Where pictures are missing: the steps that show them, or only the guide when none does now. */
export function placesOf(
  pictures: readonly string[],
  guide: string,
  steps: readonly PackageStep[],
): string[] {
  if (pictures.length === 0) return [];
  const places = steps
    .filter((step) => pictures.some((name) => pictureNames([step]).has(name)))
    .map((step) => placeOf(step, guide));
  return places.length > 0 ? places : [`“${guide}”`];
}

const listed = (places: readonly string[]) =>
  places.slice(0, NAMED).join(', ') + (places.length > NAMED ? ` and ${places.length - NAMED} more` : '');

/** Tells the person which changes of a colleague were not taken over. */
export const keptPicturesText = (places: readonly string[]): string =>
  `The screenshot stays as it was, since something is hidden on it that the file shows: ${listed(places)}.`;

/** Tells the person what a damaged file did not give back. */
export function lostPicturesText(places: readonly string[]): string {
  const pictures = plural(places.length, 'picture is', 'pictures are');
  return `${pictures} damaged in the file and couldn’t be brought back: ${listed(places)}.`;
}
