import { randomUUID } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { readFile, rm, rmdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Annotation } from '@shared/annotations';
import { type ImageType, usableImage } from '@shared/imageInfo';
import { isPlainName, type PackageStep, pictureNames } from '@shared/transfer/package/guidePackage';
import { isDeviceName } from '../export/names';
import { MAX_IMAGE_BYTES } from '../library/images';
import type { LoadedPackage } from './guidePackage';
import { unlessDamaged } from './zip/archive';

interface CarriedPictures {
  /** The steps of the package, with the names that their pictures have here. One that is missing was not carried. */
  steps: PackageStep[];
  /** The names of those that are damaged in the package, and not here either. */
  lost: string[];
  /** Removes what was written, when the rest of the import fails. */
  undo(): Promise<void>;
}

/**
 * Writes the pictures of a package into a guide's folder. No file that is there already changes: versions
 * and backups may still show it.
 */
export async function carryPictures({ pkg, image }: LoadedPackage, folder: string): Promise<CarriedPictures> {
  const names = new Map<string, string>();
  const damaged = new Set<string>();
  const written: string[] = [];
  const undo = async () => {
    for (const file of written) await rm(join(folder, file), { force: true });
    // Works only on the folder of a guide that never came to be, or has no pictures.
    await rmdir(folder).catch(() => {});
  };
  // Some systems take names that differ only in case for the same.
  const taken = new Map(readdirSync(folder).map((file) => [file.toLowerCase(), file]));
  try {
    for (const name of pictureNames(pkg.steps)) {
      const bytes = await unlessDamaged(image(name), () => damaged.add(name));
      if (!bytes && taken.get(name.toLowerCase()) === name) {
        // Lost where the package was made, but still here: the guide that is replaced has shown it.
        names.set(name, name);
        continue;
      }
      const type = bytes && usableType(bytes);
      if (!type) continue;
      const wanted = isUsableName(name, type) ? name : `${randomUUID()}.${type}`;
      const there = taken.get(wanted.toLowerCase());
      if (there === wanted && (await readFile(join(folder, there))).equals(bytes)) {
        names.set(name, there);
        continue;
      }
      const file = there === undefined ? wanted : `${randomUUID()}.${type}`;
      written.push(file);
      await writeFile(join(folder, file), bytes, { flag: 'wx', flush: true });
      taken.set(file.toLowerCase(), file);
      names.set(name, file);
    }
    const lost = [...damaged].filter((name) => !names.has(name));
    return { steps: pkg.steps.map((step) => withPictures(step, names)), lost, undo };
  } catch (error) {
    await undo();
    throw error;
  }
}

function withPictures(step: PackageStep, names: ReadonlyMap<string, string>): PackageStep {
  const here = (name: string | null) => names.get(name ?? '') ?? null;
  return {
    ...step,
    imagePath: here(step.imagePath),
    originalImagePath: here(step.originalImagePath),
    // Also of pictures that stayed behind: versions here may show them.
    hidden: step.hidden?.map((on) => ({
      ...on,
      picture: here(on.picture) ?? on.picture,
      turned: on.turned && { ...on.turned, picture: here(on.turned.picture) ?? on.turned.picture },
    })),
    annotations: step.annotations.flatMap((mark): Annotation[] => {
      if (mark.kind !== 'image') return [mark];
      const file = here(mark.file);
      return file ? [{ ...mark, file }] : [];
    }),
  };
}

function usableType(bytes: Uint8Array): ImageType | null {
  return bytes.byteLength > MAX_IMAGE_BYTES ? null : (usableImage(bytes)?.type ?? null);
}

const ENDINGS: Record<ImageType, RegExp> = {
  png: /\.png$/i,
  jpg: /\.jpe?g$/i,
  gif: /\.gif$/i,
  webp: /\.webp$/i,
};

function isUsableName(name: string, type: ImageType): boolean {
  return isPlainName(name) && !isDeviceName(name) && ENDINGS[type].test(name);
}
