import { shrinkPicture } from '@/lib/shrinkPicture';

export const PICTURE_TYPES = 'image/png,image/jpeg,image/webp';

/** The picture as a data URI. A JPEG stays one; all others become PNG, which keeps transparency. */
export async function readPicture(file: Blob, maxSide = 1200): Promise<string> {
  const canvas = await shrinkPicture(file, { width: maxSide, height: maxSide });
  return file.type === 'image/jpeg' ? canvas.toDataURL('image/jpeg', 0.9) : canvas.toDataURL('image/png');
}
