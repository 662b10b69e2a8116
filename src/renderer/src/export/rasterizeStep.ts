import { type Annotation, isAnnotation, isBlur } from '@shared/annotations';
import { frameBox, noFrame } from '@shared/annotations/imageLook';
import { isWhole } from '@shared/annotations/parts';
import { focusRect } from '@shared/export/focus';
import type { Size } from '@shared/geometry';
import type { Step } from '@shared/records';
import { loadIcons } from '@/annotate/icons';
import { regionFinder } from '@/annotate/regionFinder';
import { assetUrlFor, stepImageUrl } from '@/lib/imageAddresses';
import { emptyCanvas, encodeCanvas } from './encodeCanvas';
import { dataUrl, decodeImage, readImage } from './images';
import { paintPicture } from './paintPicture';
import { Pool } from './pool';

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

/** A canvas that keeps its size keeps its buffer, and a new buffer costs more than drawing the screenshot. */
const canvases = new Pool(() => document.createElement('canvas'), emptyCanvas);

export async function rasterizeStep(step: Step, options: RasterOptions): Promise<RasterImage | null> {
  const url = stepImageUrl(step);
  if (!url) return null;
  const file = await readImage(url);
  const screenshot = await decodeImage(file);
  try {
    const source = { width: screenshot.width, height: screenshot.height };
    const annotations = step.annotations
      .filter(isAnnotation)
      .filter((mark) => options.clickMarkers || !MARKER_KINDS.includes(mark.kind));
    const pictures = await readPictures(step.guideId, annotations);
    if (annotations.some((mark) => mark.kind === 'stamp' && mark.glyph)) await loadIcons();

    const crop = (options.zoom && focusRect(step, source)) || step.crop || { x: 0, y: 0, ...source };
    const frame = options.frame === false ? noFrame : step.settings.frame;
    const size = outputSize(frameBox(crop, frame).outer, options.maxSide);
    const jpeg = options.format === 'jpeg';
    const mime = jpeg ? 'image/jpeg' : 'image/png';
    const bytes = await canvases.use(async (canvas) => {
      await paintPicture(
        blankContext(canvas, size, jpeg ? '#ffffff' : 'transparent'),
        { file, screenshot },
        {
          ...source,
          annotations,
          crop,
          assetUrl: (name) => pictures.get(name) ?? '',
          hidden: regionFinder(screenshot)(annotations.filter(isWhole).filter(isBlur)),
          size,
          look: step.settings.imageLook,
          frame,
        },
      );
      return encodeCanvas(canvas, mime, options.quality);
    });
    return { bytes, ...size, mime, ext: jpeg ? 'jpg' : 'png', source };
  } finally {
    screenshot.close();
  }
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

function blankContext(
  canvas: HTMLCanvasElement,
  { width, height }: Size,
  fill: string,
): CanvasRenderingContext2D {
  // Setting the size also resets the pixels, the clip and the transform.
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Could not encode image');
  context.fillStyle = fill;
  context.fillRect(0, 0, width, height);
  return context;
}
