import { shrinkPicture } from '@/lib/shrinkPicture';

/** The picture as a PNG data URI that fits 600 by 300 pixels. */
export async function readLogo(file: Blob): Promise<string> {
  const logo = (await shrinkPicture(file, { width: 600, height: 300 })).toDataURL('image/png');
  // A canvas that cannot be encoded returns an empty data URI instead of throwing.
  if (!logo.startsWith('data:image/png')) throw new Error('Could not read the logo');
  return logo;
}
