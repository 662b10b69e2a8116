import type { BlurMark } from '../../annotations';
import type { Turned } from '../../annotations/imageTransform';
import type { OcrLine } from '../../capture';
import type { Guide, Step } from '../../records';

export interface PackageGuide extends Omit<Guide, 'folderId' | 'approvalChanged'> {
  /** Folder titles, outermost first. */
  folderPath: string[];
}

/** What somebody hid and uncovered on a picture, beyond the marks that the step shows. */
export interface HiddenPicture {
  picture: string;
  blurs: BlurMark[];
  uncovered: BlurMark[];
  /** Null when it is no turned picture. */
  turned: Turned | null;
  cropped?: boolean;
  retaken?: Retaken | null;
  /** In place of a picture, a copied step names the guide that it came from: the step that it is or was a linked copy of. */
  copyOf?: string | null;
}

/** How a screenshot came to be in place of an earlier one. */
export interface Retaken {
  /** The earlier one. */
  picture: string;
  /** All blurs that need not be looked for in this one. */
  known: KnownBlur[];
}

/** As it was `on` another screenshot, or on this one. */
export interface KnownBlur extends BlurMark {
  /** Earlier versions did not keep it. */
  on?: string;
}

export interface PackageStep extends Omit<Step, 'guideId'> {
  ocrWords: OcrLine[] | null;
  hidden?: HiddenPicture[];
}

/** One guide with all its steps on its way between libraries. Its pictures travel beside it. */
export interface GuidePackage {
  guide: PackageGuide;
  steps: PackageStep[];
  /** The same for steps that are gone: another copy of the guide may have them yet. */
  hidden?: (HiddenPicture & { stepId: string })[];
  /** The cloud revision that it was made of: an earlier one than the last when its computer won a conflict. */
  basedOn?: number;
  /** Linked copies that are ordinary steps here or were deleted, as they were when they last came with their links. */
  linked?: PackageStep[];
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
