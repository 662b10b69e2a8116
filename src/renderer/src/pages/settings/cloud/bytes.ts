const KB = 1024;
const MB = 1024 * KB;
const GB = 1024 * MB;

export function bytes(size: number): string {
  if (size >= GB) return `${(size / GB).toFixed(1)} GB`;
  if (size >= MB) return `${(size / MB).toFixed(1)} MB`;
  return `${Math.max(Math.round(size / KB), 1)} KB`;
}
