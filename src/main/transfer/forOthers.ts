import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { hiddenAreas } from '@shared/annotations/hiddenAreas';
import { noApproval } from '@shared/approval';
import { detailsForOthers, textForOthers } from '@shared/capture/forOthers';
import { withoutSignOff } from '@shared/export/applyApproval';
import { runPool } from '@shared/runPool';
import type { GuidePackage } from '@shared/transfer/package/guidePackage';
import { PlainError } from '../errors';
import type { GuideFiles } from '../library/files';
import { makeWorkFolder } from '../workFiles';
import { burnBlurs } from './burnBlurs';
import { type PictureFiles, packagePictures } from './guideFile';
import { hiddenInPackage } from './guidePackage';
import { burnedName } from './sharedPictures';

interface SharedGuide {
  pkg: GuidePackage;
  pictures: PictureFiles;
  /** Removes the pictures that were made for it. */
  end(): Promise<void>;
}

const BURNS_AT_ONCE = 4;

/**
 * The guide as somebody else may have it: its pictures hold nothing of what their blurs and crops hide, control names and
 * addresses do not tell it either, and earlier pictures stay here. So do the records of its approval and its pages.
 */
export async function forOthers(whole: GuidePackage, files: GuideFiles): Promise<SharedGuide> {
  const { guide, steps } = whole;
  const folder = await makeWorkFolder('share');
  const end = () => rm(folder, { recursive: true, force: true });
  const clear = packagePictures(files, { guide, steps });
  const burned = new Map<string, string>();
  const shared = steps.map((step) => {
    const imagePath = step.imagePath && burnedName(step.imagePath, hiddenAreas(step));
    return {
      ...step,
      imagePath,
      originalImagePath: null,
      hidden: undefined,
      knownBlurs: hiddenInPackage({ guide, steps: [step] }).flatMap((on) =>
        [...on.blurs, ...on.uncovered].map(({ id }) => id),
      ),
      capture: detailsForOthers(step),
      ...textForOthers(step),
    };
  });
  const results = await runPool(steps, BURNS_AT_ONCE, async (step, place) => {
    const { title, imagePath } = step;
    const from = clear.get(imagePath ?? '');
    const name = shared[place]!.imagePath;
    if (!from || !name || name === imagePath || burned.has(name)) return;
    burned.set(name, join(folder, name));
    await burnBlurs(from, hiddenAreas(step), join(folder, name)).catch((cause) => {
      throw new PlainError(`The screenshot of “${title}” couldn’t be read to take out what is blurred.`, {
        cause,
      });
    });
  });
  const failure = results.find((result) => result instanceof Error);
  if (failure) {
    await end();
    throw failure;
  }
  const { settings } = guide;
  const unsigned = {
    ...settings,
    approval: noApproval,
    sop: withoutSignOff(settings.sop, settings.approval),
  };
  const pkg = { guide: { ...guide, settings: { ...unsigned, published: {} } }, steps: shared };
  return { pkg, pictures: new Map([...packagePictures(files, pkg), ...burned]), end };
}
