import type { BlurMark } from '../../annotations';
import type { Turned } from '../../annotations/imageTransform';
import type { OcrLine } from '../../capture';
import type { Guide, Step } from '../../records';

export interface PackageGuide extends Omit<Guide, 'folderId' | 'approvalChanged'> {
  /** Folder titles, outermost first. */
  folderPath: string[];
}

/** With how often it was moved, removed or brought back. */
export type CountedBlur = BlurMark & { changes?: number };

export interface HiddenBlurs {
  blurs: CountedBlur[];
  /** Those that somebody has removed. */
  uncovered: CountedBlur[];
}

/** What is known of the blurs on a picture that a step shows or has shown. */
export interface HiddenPicture extends HiddenBlurs {
  picture: string;
  /** Null when it is no turned picture. */
  turned: Turned | null;
}

export interface PackageStep extends Omit<Step, 'guideId'> {
  ocrWords: OcrLine[] | null;
  hidden?: HiddenPicture[];
  /** In a shared file, the ids of all blurs that were known on the step's pictures. */
  knownBlurs?: string[];
}

/** One guide with all its steps on its way between libraries. Its pictures travel beside it. */
export interface GuidePackage {
  guide: PackageGuide;
  steps: PackageStep[];
  /** The same for steps that are gone: another copy of the guide may have them yet. */
  hidden?: (HiddenPicture & { stepId: string })[];
  /** The cloud revision that somebody edited last, if this one has only followed reusable steps since. */
  edited?: number;
}

/** A file name that means the same on every system and leads nowhere else. */
export function isPlainName(name: string): boolean {
  return /^(?!\.+$)[\w.-]{1,120}$/.test(name);
}

type Pictured = Pick<PackageStep, 'imagePath' | 'originalImagePath' | 'annotations'>;

/** The name of every picture that the steps show. */
export function pictureNames(steps: readonly Pictured[]): Set<string> {
  const names = steps.flatMap(({ imagePath, originalImagePath, annotations }) => [
    imagePath,
    originalImagePath,
    ...annotations.map((mark) => (mark.kind === 'image' ? mark.file : null)),
  ]);
  return new Set(names.filter((name) => name !== null));
}
