import type { ExportImageRef } from '@shared/export/document';
import { imageName } from '@shared/export/imageNames';
import type { ExportOptions } from '@shared/export/options';
import type { Size } from '@shared/geometry';
import type { Step } from '@shared/records';
import { stopIfCancelled } from './cancelled';
import { MissingImageError } from './images';
import { type RasterImage, type RasterOptions, rasterizeStep } from './rasterizeStep';

/** Pictures already made, by `rasterKey`. Its owner keeps it from one preview to the next. */
export type RasterCache = Map<string, RasterImage>;

/** What a picture shows depends on nothing else: a changed step has a new change time. */
function rasterKey(step: Pick<Step, 'id' | 'updatedAt'>, raster: RasterOptions): string {
  const { format, quality, maxSide, clickMarkers, zoom = false, frame = true } = raster;
  return [step.id, step.updatedAt, format, quality, maxSide, clickMarkers, zoom, frame].join('|');
}

const GIF_SIDE = 2400;

/** How the steps of a guide are pictured in a format. */
export function rasterOptions(options: ExportOptions, focusedView: boolean): RasterOptions {
  const { format, imageFormat, jpegQuality, imageMaxWidth, clickMarkers } = options;
  const usual = { format: imageFormat, quality: jpegQuality, maxSide: imageMaxWidth, clickMarkers };
  const bare = { zoom: false, frame: false };
  switch (format) {
    case 'demo':
      return { ...usual, ...bare, clickMarkers: false };
    case 'gif':
      return { ...usual, ...bare, maxSide: GIF_SIDE };
    case 'video':
      return { ...usual, ...bare, format: 'png', maxSide: 0, clickMarkers: false };
    default:
      return { ...usual, zoom: focusedView, frame: true };
  }
}

interface StepPictures {
  /** By their paths inside the export. */
  files: Map<string, RasterImage>;
  image(step: Step): ExportImageRef | null;
  sourceSize(step: Step): Size | null;
  /** The steps whose screenshots are gone. */
  missing: Step[];
}

interface PictureRun {
  raster: RasterOptions;
  cache?: RasterCache;
  signal?: AbortSignal;
  onProgress?: (done: number, total: number) => void;
}

/** Bounds memory: each picture under way holds its decoded screenshot and a canvas. */
const AT_ONCE = 6;

/** Draws several pictures at once; results, failures and progress come in the order of the steps. */
export async function makePictures(
  steps: readonly Step[],
  { raster, cache, signal, onProgress }: PictureRun,
): Promise<StepPictures> {
  const made = new Map<string, { name: string; picture: RasterImage }>();
  const missing: Step[] = [];
  const draw = async (step: Step) => {
    const key = rasterKey(step, raster);
    const picture = cache?.get(key) ?? (await rasterizeStep(step, raster));
    if (picture) cache?.set(key, picture);
    return picture;
  };
  const drawing: Promise<RasterImage | null>[] = [];
  onProgress?.(0, steps.length);
  for (const [index, step] of steps.entries()) {
    stopIfCancelled(signal);
    for (const ahead of steps.slice(drawing.length, index + AT_ONCE)) {
      const picture = draw(ahead);
      // A failure counts when its turn comes, which it may never do.
      picture.catch(() => {});
      drawing.push(picture);
    }
    try {
      const picture = await drawing[index];
      if (picture) made.set(step.id, { name: imageName(index, step.title, picture.ext), picture });
    } catch (error) {
      if (!(error instanceof MissingImageError)) throw error;
      missing.push(step);
    }
    onProgress?.(index + 1, steps.length);
  }
  return {
    files: new Map([...made.values()].map(({ name, picture }) => [name, picture])),
    image({ id }) {
      const found = made.get(id);
      return found ? { name: found.name, width: found.picture.width, height: found.picture.height } : null;
    },
    sourceSize: ({ id }) => made.get(id)?.picture.source ?? null,
    missing,
  };
}
