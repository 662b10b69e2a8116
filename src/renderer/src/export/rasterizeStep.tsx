import { type Annotation, isAnnotation } from '@shared/annotations';
import { focusRect } from '@shared/export/focus';
import type { Size } from '@shared/geometry';
import { frameBox } from '@shared/imageLook';
import type { Step } from '@shared/records';
import { renderToStaticMarkup } from 'react-dom/server';
import { AnnotatedImage } from '@/annotate/AnnotatedImage';
import { loadIcons } from '@/annotate/icons';
import { isPixelated, pixelateRegions } from '@/annotate/pixelate';
import { assetUrlFor, stepImageUrl } from '@/lib/imageAddresses';
import { dataUrl, loadImage } from './images';

export interface RasterOptions {
  format: 'png' | 'jpeg';
  /** 0 to 1, for JPEG. */
  quality: number;
  /** The most pixels on the longer side; 0 keeps the natural size. Nothing is ever enlarged. */
  maxSide: number;
  /** False leaves out click markers and cursors. */
  clickMarkers: boolean;
  /** Shows the surroundings of the click instead of the crop. */
  zoom?: boolean;
  /** False leaves the frame out. */
  frame?: boolean;
}

export const FULL_SIZE_PNG: RasterOptions = { format: 'png', quality: 1, maxSide: 0, clickMarkers: true };

export interface RasterImage extends Size {
  bytes: Uint8Array;
  mime: 'image/png' | 'image/jpeg';
  ext: 'png' | 'jpg';
  /** The screenshot's own size. */
  source: Size;
}

const MARKER_KINDS: readonly string[] = ['click-marker', 'cursor'];

export async function rasterizeStep(step: Step, options: RasterOptions): Promise<RasterImage | null> {
  const url = stepImageUrl(step);
  if (!url) return null;
  const imageUrl = await dataUrl(url);
  const screenshot = await loadImage(imageUrl);
  const source = { width: screenshot.naturalWidth, height: screenshot.naturalHeight };
  const annotations = step.annotations
    .filter(isAnnotation)
    .filter((mark) => options.clickMarkers || !MARKER_KINDS.includes(mark.kind));
  const pictures = await readPictures(step.guideId, annotations);
  if (annotations.some((mark) => mark.kind === 'stamp' && mark.glyph)) await loadIcons();

  const crop = (options.zoom && focusRect(step, source)) || step.crop;
  const frame = options.frame === false ? undefined : step.settings.frame;
  const { outer } = frameBox(crop ?? { x: 0, y: 0, ...source }, frame);
  const size = outputSize(outer, options.maxSide);
  const markup = renderToStaticMarkup(
    <AnnotatedImage
      imageUrl={imageUrl}
      {...source}
      annotations={annotations}
      crop={crop}
      assetUrl={(file) => pictures.get(file) ?? ''}
      pixelated={pixelateRegions(screenshot, annotations.filter(isPixelated))}
      size={size}
      look={step.settings.imageLook}
      frame={frame}
    />,
  );
  const jpeg = options.format === 'jpeg';
  const mime = jpeg ? 'image/jpeg' : 'image/png';
  const blob = await paint(markup, size, mime, options.quality);
  const bytes = new Uint8Array(await blob.arrayBuffer());
  return { bytes, ...size, mime, ext: jpeg ? 'jpg' : 'png', source };
}

/** Each picture placed on the screenshot as a data address; one that cannot be read is not drawn. */
async function readPictures(
  guideId: string,
  annotations: readonly Annotation[],
): Promise<Map<string, string>> {
  const assetUrl = assetUrlFor(guideId);
  const files = new Set(annotations.flatMap((mark) => (mark.kind === 'image' ? [mark.file] : [])));
  const pictures = new Map<string, string>();
  for (const file of files) pictures.set(file, await dataUrl(assetUrl(file)).catch(() => ''));
  return pictures;
}

function outputSize({ width, height }: Size, maxSide: number): Size {
  const scale = maxSide > 0 ? Math.min(1, maxSide / Math.max(width, height)) : 1;
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

/** Texts from other programs can hold characters that no SVG document may. */
const FORBIDDEN = /[\0-\x08\v\f\x0E-\x1F\uFFFE\uFFFF]/g;

async function paint(markup: string, size: Size, mime: RasterImage['mime'], quality: number): Promise<Blob> {
  const url = URL.createObjectURL(new Blob([markup.replace(FORBIDDEN, '')], { type: 'image/svg+xml' }));
  try {
    const drawing = await loadImage(url);
    const canvas = document.createElement('canvas');
    canvas.width = size.width;
    canvas.height = size.height;
    const context = canvas.getContext('2d', { willReadFrequently: true });
    if (!context) throw new Error('Could not encode image');
    context.imageSmoothingQuality = 'high';
    if (mime === 'image/jpeg') {
      context.fillStyle = '#ffffff';
      context.fillRect(0, 0, size.width, size.height);
    }
    context.drawImage(drawing, 0, 0, size.width, size.height);
    return await new Promise<Blob>((resolve, reject) =>
      canvas.toBlob(
        (blob) => (blob ? resolve(blob) : reject(new Error('Could not encode image'))),
        mime,
        quality,
      ),
    );
  } finally {
    URL.revokeObjectURL(url);
  }
}
