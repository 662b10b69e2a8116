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

interface Picture {
  /** Three bytes a pixel. */
  rgb: Buffer;
  width: number;
  height: number;
}

/** Takes the waves out of the ink that was made of the picture. */
export function eraseWaves(ink: Buffer, picture: Picture): void {
  const { width } = picture;
  const waves = thinShapes(picture).filter((shape) => isWave(shape, width) && isUnderText(shape, ink, width));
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

/** The pixels of each shape of one colour that is nowhere thick, from its top row on. */
function thinShapes({ rgb, width, height }: Picture): number[][] {
  const hues = huesOf(rgb, width * height);
  const isAlike = (at: number, hue: number) => {
    const apart = Math.abs((hues[at] || Infinity) - hue);
    return apart <= SAME_HUE || (apart >= HUES - SAME_HUE && apart < HUES);
  };
  const isThin = (at: number) => {
    let length = 1;
    for (const step of [-width, width])
      for (let next = at + step; length <= THICKEST && isAlike(next, hues[at]!); next += step) length++;
    return length <= THICKEST;
  };
  const isKnown = new Uint8Array(hues.length);
  const shapes: number[][] = [];
  for (let start = 0; start < hues.length; start++) {
    if (!hues[start] || isKnown[start] || !isThin(start)) continue;
    const shape = [start];
    isKnown[start] = 1;
    let isPart = false;
    for (const at of shape)
      for (const row of [at - width, at, at + width])
        for (let next = row - 1; next <= row + 1; next++) {
          if (isKnown[next] || !isAlike(next, hues[start]!)) continue;
          if (isThin(next)) {
            isKnown[next] = 1;
            shape.push(next);
          } else isPart = true;
        }
    if (!isPart) shapes.push(shape);
  }
  return shapes;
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
