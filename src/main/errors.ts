/** A failure whose message is already a finished sentence for the person and passes unchanged. */
export class PlainError extends Error {
  override name = 'PlainError';
}

/** The work was cancelled when it could no longer be stopped, and nobody knows yet whether it was done. */
export class TooLate extends PlainError {
  override name = 'TooLate';

  constructor() {
    super('Cancelled, but the server already had the change and may still make it.');
  }
}

interface Advice {
  codes?: string[];
  pattern?: RegExp;
  /** The code alone means nothing unless the failure names a path. */
  needsPath?: boolean;
  sentence: (where: string) => string;
}

const ADVICE: Advice[] = [
  {
    codes: ['ENOSPC'],
    pattern: /database or disk is full|no space left/i,
    sentence: () => 'Your disk is full. Free some space and try again.',
  },
  {
    codes: ['EACCES', 'EPERM', 'EROFS'],
    pattern: /readonly database|attempt to write a readonly/i,
    sentence: (where) =>
      `Dovra couldn’t write there${where}. The folder may be read-only, or blocked by Windows or antivirus software.`,
  },
  {
    codes: ['EBUSY'],
    pattern: /database is locked/i,
    sentence: (where) => `That file is in use by another program${where}. Close it and try again.`,
  },
  {
    codes: ['ENAMETOOLONG'],
    sentence: () => 'That file path is too long for Windows. Choose a shorter folder or name.',
  },
  {
    codes: ['EMFILE', 'ENFILE'],
    sentence: () => 'Windows has too many files open right now. Close some programs and try again.',
  },
  {
    codes: ['ENOTDIR', 'EEXIST', 'EISDIR'],
    sentence: (where) =>
      `That location isn’t a usable folder${where}: a file is in the way, or the name is already taken. Choose another folder.`,
  },
  {
    codes: ['EINVAL'],
    needsPath: true,
    sentence: (where) => `That name or location isn’t valid for Windows${where}.`,
  },
  {
    codes: ['ENETDOWN', 'ENETUNREACH', 'EHOSTUNREACH', 'ETIMEDOUT', 'ECONNRESET', 'ENODEV', 'ENXIO'],
    sentence: (where) =>
      `That location can’t be reached right now${where}. If it’s on a network or a USB drive, check the connection.`,
  },
  {
    codes: ['ENOENT'],
    sentence: (where) =>
      `A file or folder Dovra needed isn’t there${where}. It may have been moved or deleted.`,
  },
  {
    pattern: /malformed|not a database|disk image/i,
    sentence: () => 'The library file is damaged. Restart Dovra: it can restore your newest backup.',
  },
];

const textOr = (value: unknown, fallback: string) => (typeof value === 'string' ? value : fallback);

/** The sentence to show for a failure of the disk or the database, or null when it passes unchanged. */
export function friendlyMessage(error: unknown): string | null {
  if (typeof error !== 'object' || error === null || error instanceof PlainError) return null;
  const failure = error as { code?: unknown; message?: unknown; path?: unknown; dest?: unknown };
  const code = textOr(failure.code, '');
  const message = textOr(failure.message, '');
  // A failed copy names both files. What is missing is the first, what cannot be written the second.
  const path = textOr(code === 'ENOENT' ? failure.path : (failure.dest ?? failure.path), '');
  const advice = ADVICE.find(
    (row) => (row.codes?.includes(code) && (!row.needsPath || path)) || row.pattern?.test(message),
  );
  return advice ? advice.sentence(path && ` (${path})`) : null;
}

/** What to tell the person of any failure, where it does not pass through the bridge by itself. */
export function messageFor(error: unknown): string {
  return friendlyMessage(error) ?? (error instanceof Error ? error.message : String(error));
}
