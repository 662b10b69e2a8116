import { MAX_REPORT_IMAGE_BYTES, MAX_REPORT_IMAGES, MAX_REPORT_TOTAL_BYTES } from '@shared/support';
import type { AttachedImage } from '@/stores/reportDraft';

/** The pictures with those of the files behind them. One file that does not fit refuses them all. */
export async function attachImages(
  images: readonly AttachedImage[],
  files: readonly File[],
  prepare: (file: File) => Promise<AttachedImage['bytes']>,
): Promise<AttachedImage[]> {
  const attached = [...images];
  let total = attached.reduce((sum, { bytes }) => sum + bytes.length, 0);
  for (const file of files) {
    if (attached.length === MAX_REPORT_IMAGES)
      throw new Error('Attach up to 5 images. Remove one before adding another.');
    const bytes = await prepare(file);
    total += bytes.length;
    if (bytes.length > MAX_REPORT_IMAGE_BYTES || total > MAX_REPORT_TOTAL_BYTES)
      throw new Error('Attached images must total 15 MB or less.');
    attached.push({ id: crypto.randomUUID(), bytes });
  }
  return attached;
}
