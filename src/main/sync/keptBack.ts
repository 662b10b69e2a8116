import type { GuidePackage } from '@shared/transfer/package/guidePackage';
import type { Db } from '../db/database';
import { hiddenIn, hidesAny, isOrigin } from '../db/hidden';
import { hiddenInPackage } from '../db/hideAlso';
import { noteUnsent } from './links';

/**
 * Has the next sync send a guide whose copied steps keep details back here that this revision of it tells: it was made
 * before their origin hid something, or on a computer that lacks that.
 */
export function noteKeptBack(db: Db, guideId: string, revision: GuidePackage): void {
  const known = new Set(
    hiddenInPackage(revision)
      .filter(hidesAny)
      .map(({ picture }) => picture),
  );
  const isNews = hiddenIn(db, guideId).some((on) => isOrigin(on) && hidesAny(on) && !known.has(on.picture));
  if (isNews) noteUnsent(db, guideId);
}
