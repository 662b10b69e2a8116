import { randomUUID } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type ImageType, imageInfo, reasonableSize } from '@shared/imageInfo';
import type { GuideFiles } from './files';

export const MAX_IMAGE_BYTES = 50 * 1024 * 1024;

const SIGNATURES: { type: ImageType; pattern: RegExp }[] = [
  { type: 'png', pattern: /^\x89PNG.{4}/s },
  { type: 'jpg', pattern: /^\xff\xd8\xff/ },
  { type: 'webp', pattern: /^RIFF.{4}WEBP/s },
  { type: 'gif', pattern: /^GIF8.{2}/s },
];

function imageExtension(bytes: Uint8Array): ImageType | null {
  const start = Buffer.from(bytes.subarray(0, 12)).toString('latin1');
  return SIGNATURES.find(({ pattern }) => pattern.test(start))?.type ?? null;
}

/** Checks a picture and keeps it in the guide's folder under a fresh name, which it answers. */
export function storeImage(files: GuideFiles, guideId: string, bytes: Uint8Array): string {
  if (bytes.byteLength > MAX_IMAGE_BYTES) throw new Error('Image is larger than 50 MB');
  const extension = imageExtension(bytes);
  if (!extension) throw new Error('Unsupported image. Use PNG, JPG, WebP or GIF.');
  const info = imageInfo(bytes);
  if (info && !reasonableSize(info)) {
    throw new Error(
      `That picture is too large to use (${info.width} × ${info.height} pixels; the limit is 16,384 on a side and 100 megapixels).`,
    );
  }
  const name = `${randomUUID()}.${extension}`;
  try {
    writeFileSync(join(files.ensureDir(guideId), name), bytes, { flush: true });
  } catch (error) {
    // On a full disk, half of it is there.
    files.removeFile(guideId, name);
    throw error;
  }
  return name;
}
