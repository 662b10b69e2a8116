import type { ImportCandidate } from '@shared/transfer';

/** Where new guides go: into folders like those they came from, into the folder on offer, or into none. */
export type Destination = 'own' | 'offered' | 'none';

export function firstDestination(
  candidates: readonly Pick<ImportCandidate, 'folderPath'>[],
  folderId: string | null,
): Destination {
  if (candidates.some(({ folderPath }) => folderPath.length > 0)) return 'own';
  return folderId ? 'offered' : 'none';
}

/** The destination as import options name it. */
export function targetFolder(destination: Destination, folderId: string | null): string | null {
  return { own: 'keep', offered: folderId, none: null }[destination];
}
