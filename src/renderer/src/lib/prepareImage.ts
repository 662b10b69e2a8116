import { MAX_REPORT_IMAGE_BYTES } from '@shared/support';

const TYPES = ['image/png', 'image/jpeg', 'image/webp'];
const LONGEST_SIDE = 2400;
const QUALITY = 0.86;

/** The picture as a JPEG of moderate size, without anything else that its file told. */
export async function prepareImage(file: File): Promise<Uint8Array<ArrayBuffer>> {
  if (!TYPES.includes(file.type)) throw new Error('Use PNG, JPEG or WebP images.');
  if (file.size > MAX_REPORT_IMAGE_BYTES) throw new Error('Each original image must be 5 MB or smaller.');
  const picture = await createImageBitmap(file);
  try {
    const scale = Math.min(1, LONGEST_SIDE / Math.max(picture.width, picture.height));
    const width = Math.max(1, Math.round(picture.width * scale));
    const height = Math.max(1, Math.round(picture.height * scale));
    const canvas = new OffscreenCanvas(width, height);
    const pen = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
    pen.fillStyle = 'white';
    pen.fillRect(0, 0, width, height);
    pen.imageSmoothingQuality = 'high';
    pen.drawImage(picture, 0, 0, width, height);
    const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality: QUALITY });
    return new Uint8Array(await jpeg.arrayBuffer());
  } finally {
    picture.close();
  }
}
