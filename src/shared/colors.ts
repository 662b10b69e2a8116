export const DEFAULT_ACCENT = '#1f66dd';
export const WHITE = '#ffffff';
const INK = '#0f172a';

/** The colour when it is "#" and six hexadecimal digits, else the standard accent. */
export function safeAccent(color: string): string {
  return /^#[0-9a-f]{6}$/i.test(color) ? color : DEFAULT_ACCENT;
}

/** What WCAG asks of text, and of large text and marks. */
const TEXT_RATIO = 4.5;
const LARGE_RATIO = 3;

/** The colour for text on a filled area: white, unless the area is too light for it. */
export function inkOn(background: string): string {
  return contrast(WHITE, background) >= LARGE_RATIO ? WHITE : INK;
}

/** The colour, moved towards black or white as far as text in it needs on this background. */
export function readableOn(color: string, background: string, isLarge = false): string {
  const ratio = isLarge ? LARGE_RATIO : TEXT_RATIO;
  const end = contrast(WHITE, background) >= TEXT_RATIO ? WHITE : INK;
  for (let share = 0; share < 1; share += 0.05) {
    const mixed = mix(color, end, share);
    if (contrast(mixed, background) >= ratio) return share === 0 ? color : mixed;
  }
  return end;
}

/** The first colour with this share, from 0 to 1, of the second. */
export function mix(color: string, other: string, share: number): string {
  const end = channels(other);
  return hexColor(channels(color).map((channel, at) => channel + (end[at]! - channel) * share));
}

/** The colour at an opacity from 0 to 1. */
export function withOpacity(color: string, opacity: number): string {
  return `rgba(${channels(color).join(', ')}, ${opacity})`;
}

export function contrast(a: string, b: string): number {
  const [dark, light] = [luminance(a), luminance(b)].toSorted((x, y) => x - y) as [number, number];
  return (light + 0.05) / (dark + 0.05);
}

function luminance(color: string): number {
  const [r, g, b] = channels(color).map((channel) => {
    const value = channel / 255;
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  }) as [number, number, number];
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}

/** Red, green and blue of a colour of three, six or eight digits. */
function channels(color: string): number[] {
  const digits = color.length === 4 ? color.replace(/[\da-f]/gi, '$&$&') : color;
  return [1, 3, 5].map((at) => Number.parseInt(digits.slice(at, at + 2), 16));
}

export function hexColor(rgb: number[]): string {
  return `#${rgb.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('')}`;
}
