import { objectOrNull } from '@shared/json';
import { readJsonWithBackup, replaceFile } from '../atomic';

/** The file's name in the folder of the library. */
export const PENDING_SCANS = 'pending-scans.json';

/** By picture, whether its scan blurs. */
export type OwedScans = ReadonlyMap<string, boolean>;

export function readOwedScans(file: string): Map<string, boolean> {
  return owedScans(readJsonWithBackup(file));
}

export function owedScans(stored: unknown): Map<string, boolean> {
  return new Map(
    Object.entries(objectOrNull(stored) ?? {}).map(([picture, redact]) => [picture, redact === true]),
  );
}

/**
 * The pictures whose queued scan has not finished, and whether it blurs. They are kept on disk, so that the
 * next start resumes them, and by file name, which a step shares with its copies.
 */
export class PendingScans {
  private readonly redactByPicture: Map<string, boolean>;

  constructor(private readonly file: string) {
    this.redactByPicture = readOwedScans(file);
  }

  get pictures(): string[] {
    return [...this.redactByPicture.keys()];
  }

  redacts(picture: string): boolean {
    return this.redactByPicture.get(picture) ?? false;
  }

  add(picture: string, redact: boolean): void {
    if (this.redactByPicture.get(picture) === redact) return;
    this.redactByPicture.set(picture, redact);
    this.save();
  }

  remove(pictures: readonly string[]): void {
    const removed = pictures.filter((picture) => this.redactByPicture.delete(picture));
    if (removed.length > 0) this.save();
  }

  /** A failure must not cost the captured step: the scan still runs, unless the application quits first. */
  private save(): void {
    try {
      replaceFile(this.file, JSON.stringify(Object.fromEntries(this.redactByPicture)));
    } catch (error) {
      console.error('[scan] The queue could not be saved', error);
    }
  }
}
