import { drawArea } from '@/annotate/pixelate';

const LOGO_BOX = { width: 480, height: 200 };

/** The picture as a PNG data URL, shrunk to fit a cover; null when the file cannot be decoded. */
export async function pickLogo(file: Blob): Promise<string | null> {
  const picture = await createImageBitmap(file).catch(() => null);
  if (!picture) return null;
  const { width, height } = picture;
  const scale = Math.min(1, LOGO_BOX.width / width, LOGO_BOX.height / height);
  const scaled = (length: number) => Math.max(1, Math.round(length * scale));
  const { canvas } = drawArea(
    picture,
    { x: 0, y: 0, width, height },
    { width: scaled(width), height: scaled(height) },
  );
  picture.close();
  return canvas.toDataURL('image/png');
}
