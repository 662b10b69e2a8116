import { shrinkPicture } from '@/lib/shrinkPicture';

const LOGO_BOX = { width: 480, height: 200 };

/** The picture as a PNG data URL, shrunk to fit a cover; null when the file cannot be decoded. */
export async function pickLogo(file: Blob): Promise<string | null> {
  const canvas = await shrinkPicture(file, LOGO_BOX).catch(() => null);
  return canvas?.toDataURL('image/png') ?? null;
}
