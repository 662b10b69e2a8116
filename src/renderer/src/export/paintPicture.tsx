import type { CropRect } from '@shared/annotations';
import { frameBox, isPlainLook } from '@shared/annotations/imageLook';
import { xmlText } from '@shared/xmlText';
import { renderToStaticMarkup } from 'react-dom/server';
import { AnnotatedImage, type AnnotatedImageProps } from '@/annotate/AnnotatedImage';
import type { HiddenRegions } from '@/annotate/renderContext';
import { cutParts } from '@/annotate/screenshotParts';
import { fileDataUrl, loadImage } from './images';

type Picture = Omit<AnnotatedImageProps, 'imageUrl' | 'parts' | 'crop'> & {
  crop: CropRect;
  hidden: HiddenRegions;
};

/** The drawing as an image. A data address is ready ten times sooner than an object address. */
function drawing(props: AnnotatedImageProps): Promise<HTMLImageElement> {
  const markup = xmlText(renderToStaticMarkup(<AnnotatedImage {...props} />));
  return loadImage(`data:image/svg+xml,${encodeURIComponent(markup)}`);
}

/**
 * Draws a step's picture on a canvas of its size. The engine is slow to read a drawing that holds a whole
 * screenshot, and keeps that in memory. So the screenshot goes onto the canvas by itself wherever it can, and
 * the drawing of the marks holds only the parts that they show.
 */
export async function paintPicture(
  context: CanvasRenderingContext2D,
  { file, screenshot }: { file: Blob; screenshot: ImageBitmap },
  picture: Picture,
): Promise<void> {
  const paint = async (props: AnnotatedImageProps) => context.drawImage(await drawing(props), 0, 0);
  const parts = isPlainLook(picture.look) ? cutParts(screenshot, picture.annotations, picture.hidden) : null;
  if (!parts) return paint({ ...picture, imageUrl: await fileDataUrl(file) });

  const { outer, inner, radius } = frameBox(picture.crop, picture.frame);
  if (outer !== inner) await paint({ ...picture, imageUrl: '', parts: [], annotations: [] });
  const [across, down] = [context.canvas.width / outer.width, context.canvas.height / outer.height];
  context.setTransform(across, 0, 0, down, -outer.x * across, -outer.y * down);
  context.roundRect(inner.x, inner.y, inner.width, inner.height, radius);
  context.clip();
  // Down to half the size, drawings scale pictures like this too.
  context.imageSmoothingQuality = Math.min(across, down) > 0.5 ? 'low' : 'high';
  context.drawImage(screenshot, 0, 0);
  context.resetTransform();
  await paint({ ...picture, imageUrl: '', parts, crop: outer, frame: undefined });
}
