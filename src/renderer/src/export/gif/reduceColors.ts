import { applyPalette, quantize } from 'gifenc';

const COLORS = 256;
/** A colour fills an area when it has this many pixels in a row, and in all this share of the frame. */
const ROW = 16;
const SHARE = 1 / 1000;
/** The rest of the palette is for edges, texts and photos. */
const MOST_AREAS = 128;

/**
 * The palette of an RGBA frame, and the place of each pixel's colour in it. Filled areas keep their exact
 * colours: averaged with alike ones, a white panel would vanish on light grey and flicker between frames.
 */
export function reduceColors(frame: ArrayBuffer): { palette: number[][]; indexes: Uint8Array } {
  const pixels = new Uint32Array(frame);
  const areas = new Map(areaColors(pixels).map((color, index) => [color, index]));
  const palette = [...areas.keys()].map((color) => [color & 255, (color >> 8) & 255, (color >> 16) & 255]);
  const others = new Uint32Array(pixels.length);
  let count = 0;
  eachRun(pixels, (color, start, end) => {
    if (areas.has(color)) return;
    others.fill(color, count, count + end - start);
    count += end - start;
  });
  if (count > 0) {
    const mixed = new Uint8ClampedArray(others.slice(0, count).buffer);
    palette.push(...quantize(mixed, COLORS - areas.size, { format: 'rgb444' }));
  }
  // It gives alike colours the place of the first of them.
  const indexes = applyPalette(new Uint8ClampedArray(frame), palette, 'rgb565');
  eachRun(pixels, (color, start, end) => {
    const index = areas.get(color);
    if (index !== undefined) indexes.fill(index, start, end);
  });
  return { palette, indexes };
}

function eachRun(pixels: Uint32Array, visit: (color: number, start: number, end: number) => void): void {
  for (let start = 0, end = 0; start < pixels.length; start = end) {
    const color = pixels[start]!;
    while (pixels[end] === color) end += 1;
    visit(color, start, end);
  }
}

function areaColors(pixels: Uint32Array): number[] {
  const filled = new Map<number, number>();
  eachRun(pixels, (color, start, end) => {
    if (end - start >= ROW) filled.set(color, (filled.get(color) ?? 0) + end - start);
  });
  return [...filled]
    .filter(([, count]) => count >= pixels.length * SHARE)
    .sort(([, a], [, b]) => b - a)
    .slice(0, MOST_AREAS)
    .map(([color]) => color);
}
