import { extname } from 'node:path';
import { turnedSize } from '@shared/annotations/imageTransform';
import type { ServedApi } from '@shared/api';
import { imageInfo } from '@shared/imageInfo';
import { cutText } from '@shared/json';
import type { ReplaceSource } from '@shared/library';
import type { Step } from '@shared/records';
import { hiddenOn } from '../db/hidden';
import { PlainError } from '../errors';
import { storeImage } from '../library/images';
import type { StepUses } from './steps';

type PictureOperations = Pick<
  ServedApi['steps'],
  | 'addImages'
  | 'addImageFiles'
  | 'addFromClipboard'
  | 'replaceImage'
  | 'removeImage'
  | 'restoreOriginalImage'
  | 'copyImage'
  | 'saveImageAs'
  | 'setImageEdits'
  | 'turnImage'
  | 'addAsset'
  | 'setCrop'
>;

export function stepPictureOperations({
  steps,
  files,
  scan,
  settings,
  io,
  notify,
}: StepUses): PictureOperations {
  /** One step per picture, each behind the one before it. A refused picture leaves the earlier steps. */
  function addImages(guideId: string, images: Uint8Array[], after: string | null): Step[] {
    steps.requireGuide(guideId);
    const added: Step[] = [];
    try {
      for (const image of images) {
        const imagePath = storeImage(files, guideId, image);
        added.push(steps.create(guideId, { imagePath, after: added.at(-1)?.id ?? after }));
      }
    } finally {
      if (added.length > 0) notify(added);
    }
    return added;
  }

  async function pictureFrom(source: ReplaceSource): Promise<Uint8Array | null> {
    if (typeof source !== 'string') return source;
    if (source === 'file') return (await io.pickImages())[0] ?? null;
    if (source !== 'clipboard') return io.screenshot();
    const image = await io.clipboardImage();
    if (!image) throw new PlainError('No image on the clipboard');
    return image;
  }

  function requirePicture(id: string): { title: string; file: string; path: string } {
    const step = steps.get(id);
    if (!step?.imagePath) throw new PlainError('This step has no image');
    return { title: step.title, file: step.imagePath, path: files.pathFor(step.guideId, step.imagePath) };
  }

  return {
    addImages,
    addImageFiles: async (guideId, after) => addImages(guideId, await io.pickImages(), after),

    async addFromClipboard(guideId, after) {
      const image = await io.clipboardImage();
      return image && addImages(guideId, [image], after)[0]!;
    },

    async replaceImage(id, source) {
      steps.require(id);
      const image = await pictureFrom(source);
      if (!image) return null;
      const { guideId } = steps.require(id);
      const step = steps.setImage(id, storeImage(files, guideId, image));
      if (source === 'screenshot') scan.enqueue(id, settings.get().capture.redact.enabled);
      return notify(step);
    },

    removeImage: (id) => notify(steps.removeImage(id)),

    restoreOriginalImage(id) {
      const { originalImagePath } = steps.require(id);
      const isKnown = originalImagePath !== null && hiddenOn(steps.db, id, originalImagePath) !== null;
      const step = steps.restoreOriginalImage(id);
      // Replaced by an earlier version of Dovra, which did not keep its blurs.
      if (!isKnown) scan.enqueueEarlier(id);
      return notify(step);
    },

    copyImage: (id) => io.copyImageFile(requirePicture(id).path),

    saveImageAs(id) {
      const { title, file, path } = requirePicture(id);
      return io.saveImageFile(path, `${safeName(title)}${extname(file) || '.png'}`);
    },

    setImageEdits(id, edits, seen) {
      // A scan may have added blurs since the page last read the step.
      return notify(steps.setImageEdits(id, edits, (blur) => !seen || seen.includes(blur.id)));
    },

    turnImage(id, image, edits, turn) {
      const { guideId, imagePath } = steps.require(id);
      const info = imageInfo(image);
      const turned =
        imagePath && info ? { picture: imagePath, turn, size: turnedSize(turn, info) } : undefined;
      const step = steps.refreshImage(id, storeImage(files, guideId, image), edits, turned);
      scan.enqueue(id, scan.owesBlurs(imagePath));
      return notify(step);
    },

    addAsset(guideId, image) {
      steps.requireGuide(guideId);
      return storeImage(files, guideId, image);
    },

    setCrop(ids, crop) {
      for (const id of ids) {
        const step = steps.get(id);
        if (step) steps.setImageEdits(id, { annotations: step.annotations, crop });
      }
      notify(null);
    },
  };
}

const MAX_NAME = 80;

/** A step's title as a file name. */
export function safeName(title: string): string {
  const name = title
    .replace(/[\\/:*?"<>|]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
  return cutText(name || 'step', MAX_NAME);
}
