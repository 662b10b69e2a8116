import { drawArea } from '@/annotate/pixelate';

const SIZE = { width: 64, height: 64 };

/** The picture's largest centred square as a PNG data URL; null when the file cannot be decoded. */
export async function pickFavicon(file: Blob): Promise<string | null> {
  const picture = await createImageBitmap(file).catch(() => null);
  if (!picture) return null;
  const side = Math.min(picture.width, picture.height);
  const square = { x: (picture.width - side) / 2, y: (picture.height - side) / 2, width: side, height: side };
  const { canvas } = drawArea(picture, square, SIZE);
  picture.close();
  return canvas.toDataURL('image/png');
}
