// The coloured line under a word that the spell checker doesn't know touches its letters, which OCR then misreads.

/** By how much a pixel's strongest and weakest colour differ at least. */
const COLOURED = 48;
/** Coloured letters are higher, and their strokes shorter. */
const HEIGHT = 4;
const SHORTEST = 14;
/** Between the dots of the line. */
const WIDEST_GAP = 3;
const BLANK = 255;

/** Clears such lines from the ink of a picture; `colours` are its red, green and blue bytes. */
export function clearSpellingWaves(ink: Buffer, colours: Buffer, width: number): void {
  const coloured = colouredPixels(colours);
  const height = ink.length / width;
  const clear = (top: number, left: number, right: number) => {
    for (let y = top; y < top + HEIGHT; y++)
      for (let at = y * width + left; at <= y * width + right; at++) if (coloured[at]) ink[at] = BLANK;
  };
  for (let top = 1; top < height - HEIGHT; top++) {
    let start = -1;
    let last = -1;
    for (let x = 0, at = top * width; x <= width; x++, at++) {
      const isHigher = x === width || coloured[at - width] || coloured[at + HEIGHT * width];
      const isLine =
        !isHigher &&
        (coloured[at] || coloured[at + width] || coloured[at + 2 * width] || coloured[at + 3 * width]);
      if (isLine) {
        if (start < 0) start = x;
        last = x;
      } else if (start >= 0 && (isHigher || x - last > WIDEST_GAP)) {
        if (last - start >= SHORTEST) clear(top, start, last);
        start = -1;
      }
    }
  }
}

function colouredPixels(colours: Buffer): Uint8Array {
  const coloured = new Uint8Array(colours.length / 3);
  for (let at = 0, from = 0; at < coloured.length; at++, from += 3) {
    const [red, green, blue] = [colours[from]!, colours[from + 1]!, colours[from + 2]!];
    if (Math.max(red, green, blue) - Math.min(red, green, blue) >= COLOURED) coloured[at] = 1;
  }
  return coloured;
}
