const TILE = 24;
const CONTRAST = 1.5;
/** Fewer rows or columns of one colour are a rule or the strokes of letters, not a background. */
const THINNEST_BAND = 10;
/** Neighbouring lines of one background differ by no more, be it a gradient. */
const SHADE = 8;
const NONE = -1000;

/** The rows of a picture, or its columns. */
interface Axis {
  length: number;
  /** From one pixel to the next along it, in the buffer. */
  step: number;
}

/** How far each pixel is from the commonest grey around it, as dark on white. */
export function inkOnly(grey: Buffer, width: number, height: number): Buffer {
  const [x, y] = [
    { length: width, step: 1 },
    { length: height, step: width },
  ];
  const tiles = tilePapers(grey, width, height);
  const paper = Buffer.from(tiles);
  paintBands(grey, tiles, paper, y, x);
  paintBands(grey, tiles, paper, x, y);
  const ink = Buffer.allocUnsafe(width * height);
  for (let at = 0; at < ink.length; at++)
    ink[at] = Math.max(0, 255 - Math.abs(grey[at]! - paper[at]!) * CONTRAST);
  return ink;
}

function tilePapers(grey: Buffer, width: number, height: number): Buffer {
  const papers = Buffer.allocUnsafe(width * height);
  for (let top = 0; top < height; top += TILE) {
    const bottom = Math.min(height, top + TILE);
    for (let left = 0; left < width; left += TILE) {
      const right = Math.min(width, left + TILE);
      const counts = new Uint16Array(256);
      for (let y = top; y < bottom; y++) {
        for (let x = left; x < right; x++) counts[grey[y * width + x]!]!++;
      }
      const paper = counts.indexOf(Math.max(...counts));
      for (let y = top; y < bottom; y++) papers.fill(paper, y * width + left, y * width + right);
    }
  }
  return papers;
}

/** A tile may hold a second background: a title bar above a toolbar, a gradient, the edge of a window. */
function paintBands(grey: Buffer, tiles: Buffer, paper: Buffer, along: Axis, across: Axis): void {
  const counts = new Uint8Array(256);
  const bands = new Int16Array(across.length + 1).fill(NONE);
  for (let first = 0; first < along.length; first += TILE) {
    const end = Math.min(along.length, first + TILE);
    const [from, to] = [Math.max(0, first - TILE), Math.min(along.length, end + TILE)];
    for (let line = 0; line < across.length; line++) {
      const origin = line * across.step;
      let most = 0;
      counts.fill(0);
      for (let at = from; at < to; at++) {
        const value = grey[origin + at * along.step]!;
        if (++counts[value]! > counts[most]!) most = value;
      }
      const tile = tiles[origin + first * along.step]!;
      const needed = Math.max(most === tile ? 0 : 2 * counts[tile]!, (to - from) / 5);
      bands[line] = counts[most]! > needed ? most : NONE;
    }
    for (let line = 1, start = 0; line <= across.length; line++) {
      if (bands[line] !== NONE && Math.abs(bands[line]! - bands[line - 1]!) <= SHADE) continue;
      for (let own = start; bands[own] !== NONE && line - start >= THINNEST_BAND && own < line; own++) {
        if (bands[own] === tiles[own * across.step + first * along.step]) continue;
        for (let at = first; at < end; at++) paper[own * across.step + at * along.step] = bands[own]!;
      }
      start = line;
    }
  }
}
