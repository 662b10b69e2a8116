import type { GuidePackage } from '@shared/transfer/package/guidePackage';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';
import { type Db, transaction } from '../db/database';
import { forgetUncovered, isCopy, uncoversNothing } from '../db/hidden';
import { hiddenInPackage, hiddenSince, hideAsInSets, hideInSets } from '../db/hideAlso';
import { StepTable } from '../db/stepTable';
import { packageFromDb } from '../transfer/guidePackage';
import { hiddenInSet } from '../transfer/insertSteps';
import { linkedBefore, linksAgain } from '../transfer/linksHere';
import { following } from './links';

/**
 * Guides that came here before their reusable steps have ordinary steps in place of the linked copies. Links them once
 * the sets are here, by what the guide last had in common with the cloud. Answers whether there were any.
 */
export function linkCopies(db: Db, guideId: string, common: GuidePackage): boolean {
  const here = sanitizePackage(packageFromDb(db, guideId));
  const before = linkedBefore(common, here.steps);
  const links = linksAgain(db, before, here.steps);
  if (links.size === 0) return false;
  const steps = new StepTable(db);
  const hiddenBefore = hiddenInPackage({ ...common, steps: before, hidden: [] });
  transaction(db, () => {
    following(db, guideId, () => {
      for (const [id, sharedFrom] of links) {
        const step = steps.get(id)!;
        const isKnown = isCopy(db, id);
        steps.write(id, { settings: { ...step.settings, sharedFrom } }, step.updatedAt);
        const inSet = hiddenInSet(db, step);
        forgetUncovered(db, [id], isKnown ? inSet : uncoversNothing);
      }
      // Only copies in guides that changed are brought up to date.
      steps.touchGuides([guideId]);
    });
    hideInSets(
      db,
      guideId,
      steps.listAll(guideId).filter(({ id }) => links.has(id)),
      hiddenSince(hiddenBefore, hiddenInPackage(here)),
    );
    hideAsInSets(db, guideId);
  });
  return true;
}
