import '@/styles/index.css';
import type { Rect } from '@shared/geometry';
import type { Step } from '@shared/records';
import { createRoot } from 'react-dom/client';
import { StepImage } from '@/components/stepImage/StepImage';
import { loadImage, toDataUri } from '@/export/images';
import { coverGround, legibleLogo } from '@/export/logoPlate';
import { type RasterOptions, rasterizeStep } from '@/export/rasterizeStep';
import { mapPrivateAddresses } from '../../../src/platform/page/twins';

mapPrivateAddresses();

const root = createRoot(document.getElementById('root') as HTMLElement);

async function pixelsOf(picture: string, area?: Rect, scale = 1): Promise<Uint8ClampedArray> {
  const image = await loadImage(picture);
  const canvas = new OffscreenCanvas(image.naturalWidth * scale, image.naturalHeight * scale);
  const context = canvas.getContext('2d', { willReadFrequently: true }) as OffscreenCanvasRenderingContext2D;
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  const { x, y, width, height } = area ?? { x: 0, y: 0, width: canvas.width, height: canvas.height };
  return context.getImageData(x, y, width, height).data;
}

/** What tests and benchmarks ask of a page that draws steps. */
const drawing = {
  rasterizeStep,
  coverGround,
  legibleLogo,

  show(step: Step) {
    root.render(<StepImage step={step} onReplace={() => {}} />);
  },

  /** The exported picture as a data address. */
  async export(step: Step, options: Partial<RasterOptions> = {}) {
    const all: RasterOptions = { format: 'png', quality: 1, maxSide: 0, clickMarkers: true, ...options };
    const image = await rasterizeStep(step, all);
    return image && { ...image, bytes: undefined, picture: toDataUri(image.bytes, image.mime) };
  },

  /** Every colour in an area of a picture, as "red,green,blue,alpha". */
  async colors(picture: string, area: Rect) {
    const data = await pixelsOf(picture, area);
    const colors = new Set<string>();
    for (let i = 0; i < data.length; i += 4) colors.add(data.subarray(i, i + 4).join());
    return [...colors];
  },

  /** The largest difference between two pictures in any channel of any pixel, 0 to 255. */
  async difference(one: string, other: string, scale = 1) {
    const [a, b] = [await pixelsOf(one, undefined, scale), await pixelsOf(other, undefined, scale)];
    return a.length === b.length
      ? a.reduce((most, value, i) => Math.max(most, Math.abs(value - b[i]!)), 0)
      : 255;
  },
};

export type Drawing = typeof drawing;
Object.assign(globalThis, { drawing });
