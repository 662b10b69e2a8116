const KB = 1024;
const MB = 1024 * KB;

export function backupSize(bytes: number): string {
  if (bytes > MB) return `${(bytes / MB).toFixed(1)} MB`;
  return `${Math.max(Math.round(bytes / KB), 1)} KB`;
}
