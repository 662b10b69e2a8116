import type { Size } from '@shared/geometry';
import { drawArea } from '@/annotate/pixelate';

/** Decodes a picture file onto a canvas that fits the box. Never enlarges. */
export async function shrinkPicture(file: Blob, box: Size): Promise<HTMLCanvasElement> {
  const picture = await createImageBitmap(file);
  try {
    const { width, height } = picture;
    const scale = Math.min(1, box.width / width, box.height / height);
    const scaled = (length: number) => Math.max(1, Math.round(length * scale));
    const size = { width: scaled(width), height: scaled(height) };
    return drawArea(picture, { x: 0, y: 0, width, height }, size).canvas;
  } finally {
    picture.close();
  }
}
