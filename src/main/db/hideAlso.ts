import { isBlur } from '@shared/annotations';
import { covers } from '@shared/rects';
import type { HiddenPicture, PackageStep } from '@shared/transfer/package/guidePackage';
import { type Db, transaction } from './database';
import { hiddenOn, keepOn } from './hidden';
import { StepTable } from './stepTable';

type Hidden = Pick<HiddenPicture, 'picture' | 'blurs'>;

export const hiddenInPackage = (steps: readonly PackageStep[]): Hidden[] =>
  steps.flatMap(({ imagePath, annotations, hidden = [] }) => [
    ...(imagePath ? [{ picture: imagePath, blurs: annotations.filter(isBlur) }] : []),
    ...hidden,
  ]);

/** Hides in a guide what another copy of it hides on the same pictures, but for what was uncovered here. */
export function hideAlso(db: Db, guideId: string, elsewhere: readonly Hidden[]): void {
  const steps = new StepTable(db);
  transaction(db, () => {
    for (const { id: stepId, imagePath, originalImagePath, annotations } of steps.listAll(guideId)) {
      for (const picture of new Set([imagePath, originalImagePath])) {
        if (picture === null) continue;
        const on = hiddenOn(db, stepId, picture) ?? { stepId, guideId, picture, blurs: [], uncovered: [] };
        const missing = elsewhere
          .flatMap((other) => (other.picture === picture ? other.blurs : []))
          .filter((blur) => ![...on.blurs, ...on.uncovered].some((own) => covers(own, blur)));
        if (missing.length === 0) continue;
        keepOn(db, { ...on, blurs: [...on.blurs, ...missing] });
        if (picture === imagePath) steps.write(stepId, { annotations });
      }
    }
    steps.touchGuides([guideId]);
  });
}
