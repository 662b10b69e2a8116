import { plural } from '../plural';
import { type PackageStep, pictureNames } from './package/guidePackage';

const NAMED = 5;

/** Where pictures are missing: the steps that show them, or only the guide when none does now. */
export function placesOf(
  pictures: readonly string[],
  guide: string,
  steps: readonly PackageStep[],
): string[] {
  if (pictures.length === 0) return [];
  const places = steps
    .filter((step) => pictures.some((name) => pictureNames([step]).has(name)))
    .map(({ title }) => `“${title || 'Untitled step'}” in “${guide}”`);
  return places.length > 0 ? places : [`“${guide}”`];
}

/** Tells the person what a damaged file did not give back. */
export function lostPicturesText(places: readonly string[]): string {
  const more = places.length > NAMED ? ` and ${places.length - NAMED} more` : '';
  const pictures = plural(places.length, 'picture is', 'pictures are');
  return `${pictures} damaged in the file and couldn’t be brought back: ${places.slice(0, NAMED).join(', ')}${more}.`;
}
