import type { GuidePackage } from '@shared/transfer/package/guidePackage';
import type { Db } from '../db/database';
import { hiddenIn, hidesAny, isOrigin } from '../db/hidden';
import { hiddenInPackage } from '../db/hideAlso';
import { hidingOrigins, packageFromDb } from '../transfer/guidePackage';
import { noteUnsent } from './links';

/** The guides that copied steps came from, as far as these steps have to keep details of them back. */
export const originsKeptBack = (pkg: GuidePackage): Set<string> =>
  new Set(hiddenInPackage(pkg).flatMap((on) => (isOrigin(on) && hidesAny(on) ? on.picture : [])));

/**
 * Has the next sync send a guide whose copied steps keep details back here that this revision of it tells: it was made
 * before their origin hid something, or on a computer that lacks that.
 */
export function noteKeptBack(db: Db, guideId: string, revision: GuidePackage): void {
  const told = originsKeptBack(revision);
  const here = packageFromDb(db, guideId, 'id, image_path');
  // Whoever sends linked steps has their set. Only the set itself knows better, not what was noted of it here earlier.
  const sets = new Set(revision.steps.map(({ settings }) => settings.sharedFrom?.guideId));
  const hiding = hidingOrigins(db, hiddenIn(db, guideId), here.steps);
  const isNews = (origin: string) => !told.has(origin) && (!sets.has(origin) || hiding.has(origin));
  if ([...originsKeptBack(here)].some(isNews)) noteUnsent(db, guideId);
}
