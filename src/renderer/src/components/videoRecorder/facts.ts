import type { VideoExtension } from '@shared/recording';

/** "01:05"; the minutes go on counting past 59. */
export function clock(seconds: number): string {
  return [seconds / 60, seconds % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':');
}

/** "1.5 MB · MP4" */
export function fileFacts({ bytes, extension }: { bytes: number; extension: VideoExtension }): string {
  return `${(bytes / 2 ** 20).toFixed(1)} MB · ${extension.toUpperCase()}`;
}
