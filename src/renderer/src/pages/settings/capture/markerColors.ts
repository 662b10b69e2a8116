import { withOpacity } from '@shared/colors';

const STANDARD = '#ffc400';
const OPACITY = 0.35;

/** A stored colour as a colour picker takes it. */
export function toHex(color: string): string {
  if (/^#[0-9a-f]{6}$/i.test(color)) return color;
  const channels = /^rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*[,)]/.exec(color)?.slice(1).map(Number);
  if (!channels || channels.some((channel) => channel > 255)) return STANDARD;
  return `#${channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
}

/** The picked colour as a marker's fill, which the screenshot shows through. */
export function toFill(hex: string): string {
  return withOpacity(hex, OPACITY);
}
