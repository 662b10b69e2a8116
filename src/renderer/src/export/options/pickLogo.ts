import { shrinkPicture } from '@/lib/shrinkPicture';

const COVER_BOX = { width: 480, height: 200 };

/** The picture as a PNG data URL, shrunk to fit the box; null when the file cannot be decoded. */
export async function pickLogo(file: Blob, box = COVER_BOX): Promise<string | null> {
  const canvas = await shrinkPicture(file, box).catch(() => null);
  return canvas?.toDataURL('image/png') ?? null;
}
