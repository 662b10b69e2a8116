import type { ImportResult } from '@shared/transfer';
import { keptPicturesText, lostPicturesText } from '@shared/transfer/lostPictures';
import { toast } from '@/components/dialogs';
import { plural } from '@/lib/format';

/** Says how many guides came in, and why others did not. */
export function tellOutcome(
  { imported, errors, lostPictures, keptPictures }: ImportResult,
  done: 'Imported' | 'Restored',
): void {
  if (imported.length > 0) toast(`${done} ${plural(imported.length, 'guide')}`);
  if (lostPictures.length > 0) toast(lostPicturesText(lostPictures), 'error');
  if (keptPictures.length > 0) toast(keptPicturesText(keptPictures), 'error');
  const [first] = errors;
  if (first) toast(`${plural(errors.length, 'guide')} couldn’t be imported: ${first.message}`, 'error');
}
