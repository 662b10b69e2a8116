import type { GuidePackage } from '@shared/transfer/package/guidePackage';
import type { Db } from '../db/database';
import { hidesAny, isOrigin } from '../db/hidden';
import { hiddenInPackage } from '../db/hideAlso';
import { packageFromDb } from '../transfer/guidePackage';
import { noteUnsent } from './links';

/**
 * Has the next sync send a guide whose copied steps keep details back here that this revision of it tells: it was made
 * before their origin hid something, or on a computer that lacks that.
 */
export function noteKeptBack(db: Db, guideId: string, revision: GuidePackage): void {
  const hidingIn = (pkg: GuidePackage) => hiddenInPackage(pkg).filter((on) => isOrigin(on) && hidesAny(on));
  const known = new Set(hidingIn(revision).map(({ picture }) => picture));
  const here = hidingIn(packageFromDb(db, guideId, 'id, image_path'));
  if (here.some(({ picture }) => !known.has(picture))) noteUnsent(db, guideId);
}
