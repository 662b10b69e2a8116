// Tells texts of a web page apart by their letters and colours.

/** What a browser tells of a text: its font and its colours. */
type Look = Readonly<Record<string, string>>;

const LEAST_CONTRAST = 200;

/** Browsers leave out the badge around a number, but tell its colour and the size of its letters. */
export function isBadge(own: Look, other: Look, isAfter: boolean): boolean {
  return own['bg-color'] !== other['bg-color'] || (isAfter && isSmaller(own, other));
}

export const isSmaller = (own: Look, other: Look) =>
  Number.parseFloat(own.size ?? '') < Number.parseFloat(other.size ?? '');

/** Firefox may tell one colour for both grounds, but white letters and black ones cannot stand on the same. */
export function isOnOwnGround(own: Look, other: Look): boolean {
  const contrast = Math.abs(lightnessOf(own['fg-color']) - lightnessOf(other['fg-color']));
  return own['bg-color'] !== other['bg-color'] || contrast > LEAST_CONTRAST;
}

/** From 0 to 255. */
const lightnessOf = (colour = '') =>
  colour.split(',').reduce((sum, part) => sum + Number.parseInt(part, 10), 0) / 3;
