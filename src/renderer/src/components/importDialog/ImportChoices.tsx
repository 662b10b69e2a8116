import type { ImportCandidate, ImportOptions } from '@shared/transfer';
import { Radios } from '@/components/ui/Radios';
import { plural } from '@/lib/format';
import { useLibrary } from '@/stores/library';
import { type Destination, firstDestination } from './destination';
import './importChoices.css';

interface ImportChoicesProps {
  candidates: readonly ImportCandidate[];
  /** The folder on offer. */
  folderId: string | null;
  destination: Destination;
  onDestination: (destination: Destination) => void;
  /** How many of the chosen guides are in the library already. */
  repeats: number;
  conflict: ImportOptions['conflict'];
  onConflict: (conflict: ImportOptions['conflict']) => void;
}

export function ImportChoices({
  candidates,
  folderId,
  destination,
  onDestination,
  repeats,
  conflict,
  onConflict,
}: ImportChoicesProps) {
  const folder = useLibrary(({ folders }) => folders.find(({ id }) => id === folderId)?.title ?? '');
  const places: { value: Destination; label: string }[] = [{ value: 'none', label: 'Not in a folder' }];
  if (folderId) places.unshift({ value: 'offered', label: `In “${folder}”` });
  if (firstDestination(candidates, folderId) === 'own')
    places.unshift({ value: 'own', label: 'In their original folders' });
  return (
    <div className="import-choices">
      <Radios label="Put new guides" value={destination} options={places} onChange={onDestination} />
      {repeats > 0 && (
        <Radios
          label={`${plural(repeats, 'guide')} already here`}
          value={conflict}
          options={[
            { value: 'copy', label: 'Keep both' },
            {
              value: 'replace',
              label: 'Replace them',
              note: 'A version is saved first, so you can go back.',
            },
          ]}
          onChange={onConflict}
        />
      )}
    </div>
  );
}
