// Spell checkers underline words with coloured waves. These touch the letters, and OCR then misreads the whole word.

/** In pixels, like the other sizes. */
const HIGHEST = 4;
const THICKEST = 3;
const FEWEST_TURNS = 4;

const DARK = 128;
/** The share of a wave with letters right above it. Between them are gaps. */
const LEAST_TEXT = 0.25;

/** Less colourful pixels count as grey. */
const LEAST_COLOUR = 48;
const HUES = 252;
const SAME_HUE = 10;

const THIN = 1;
const THICK = 2;

interface Picture {
  /** Three bytes a pixel. */
  rgb: Buffer;
  width: number;
  height: number;
}

/** Takes the waves out of the ink that was made of the picture. */
export function eraseWaves(ink: Buffer, picture: Picture): void {
  const { width } = picture;
  const waves = lowShapes(picture).filter((shape) => isWave(shape, width) && isUnderText(shape, ink, width));
  const erased = new Set(waves.flat());
  const beside = (at: number, step: number) => {
    let next = at + step;
    while (erased.has(next)) next += step;
    return ink[next] ?? 255;
  };
  // As light as beside it: a grid line may run there.
  const shades = Array.from(erased, (at) => [at, Math.max(beside(at, -1), beside(at, 1))] as const);
  for (const [at, shade] of shades) ink[at] = shade;
}

/**
 * The pixels of each low shape of one colour that is nowhere thick, from its top row on. A photo has millions of coloured
 * pixels, so each is taken only once.
 */
function lowShapes({ rgb, width, height }: Picture): number[][] {
  const hues = huesOf(rgb, width * height);
  const left = linePixels(hues, width);
  const shapes: number[][] = [];
  for (let start = 0; start < hues.length; start++) {
    if (left[start] !== THIN) continue;
    const hue = hues[start]!;
    const end = (Math.floor(start / width) + HIGHEST) * width;
    const shape = [start];
    left[start] = 0;
    let isLow = true;
    for (let index = 0; index < shape.length; index++) {
      const above = shape[index]! - width;
      for (let row = above; row <= above + 2 * width; row += width)
        for (let next = row - 1; next <= row + 1; next++) {
          const kind = left[next];
          if (!kind || !isAlike(hues[next]!, hue)) continue;
          if (kind === THICK || next >= end) isLow = false;
          if (kind === THICK) continue;
          left[next] = 0;
          shape.push(next);
        }
    }
    if (isLow && shape.length > FEWEST_TURNS) shapes.push(shape);
  }
  return shapes;
}

/** For each coloured pixel whether few or many above and below it are alike. */
function linePixels(hues: Uint8Array, width: number): Uint8Array {
  const kinds = new Uint8Array(hues.length);
  for (let at = 0; at < hues.length; at++) {
    const hue = hues[at]!;
    if (hue === 0) continue;
    let length = 1;
    for (let next = at - width; length <= THICKEST && isAlike(hues[next], hue); next -= width) length++;
    for (let next = at + width; length <= THICKEST && isAlike(hues[next], hue); next += width) length++;
    kinds[at] = length <= THICKEST ? THIN : THICK;
  }
  return kinds;
}

function isAlike(one: number | undefined, hue: number): boolean {
  if (!one) return false;
  const apart = Math.abs(one - hue);
  return apart <= SAME_HUE || apart >= HUES - SAME_HUE;
}

/** Whether it is a single low line that goes up and down. */
function isWave(shape: readonly number[], width: number): boolean {
  const top = Math.floor(shape[0]! / width);
  const columns = new Map<number, number[]>();
  for (const at of shape) {
    const row = Math.floor(at / width) - top;
    if (row >= HIGHEST) return false;
    columns.set(at % width, [...(columns.get(at % width) ?? []), row]);
  }
  let turns = 0;
  let direction = 0;
  let before: number | undefined;
  for (const [, rows] of [...columns].sort(([one], [other]) => one - other)) {
    const [first, last] = [Math.min(...rows), Math.max(...rows)];
    if (last - first >= rows.length) return false;
    const next = Math.sign(first + last - (before ?? first + last));
    before = first + last;
    if (next === 0 || next === direction) continue;
    direction = next;
    turns++;
  }
  return turns >= FEWEST_TURNS;
}

/** Small letters side by side look like a wave too. */
function isUnderText(shape: readonly number[], ink: Buffer, width: number): boolean {
  const top = shape[0]! - (shape[0]! % width);
  const columns = [...new Set(shape.map((at) => at % width))];
  const isInked = (x: number) => {
    for (let row = 1; row <= HIGHEST; row++) if (ink[top - row * width + x]! < DARK) return true;
    return false;
  };
  return columns.filter(isInked).length > LEAST_TEXT * columns.length;
}

/** From 1 on; 0 for what is grey. */
function huesOf(rgb: Buffer, count: number): Uint8Array {
  const hues = new Uint8Array(count);
  for (let at = 0; at < count; at++) {
    const red = rgb[3 * at]!;
    const green = rgb[3 * at + 1]!;
    const blue = rgb[3 * at + 2]!;
    const most = Math.max(red, green, blue);
    const colour = most - Math.min(red, green, blue);
    if (colour < LEAST_COLOUR) continue;
    let sixths = 4 + (red - green) / colour;
    if (most === red) sixths = (green - blue) / colour;
    else if (most === green) sixths = 2 + (blue - red) / colour;
    hues[at] = 1 + ((Math.round((sixths * HUES) / 6) + HUES) % HUES);
  }
  return hues;
}
