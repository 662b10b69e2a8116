// Everything in a photograph stands out from its surroundings, and OCR takes minutes to look for letters in it.

/** Lighter pixels are the soft edges of letters. */
export const INK = 225;

const SQUARE = 96;
/** The share of a square. Even the densest print has less. */
const MOST_INK = 0.45;
/** What is left beside photographs is text, unless it is little or has more ink than a page. */
const LEAST_LEFT = 0.1;
const MOST_INK_LEFT = 0.25;

/** Leaves photographs white in a picture's ink. Answers whether the whole picture is one. */
export function erasePhotographs(ink: Buffer, width: number, height: number): boolean {
  /** The ink in the squares that stay. */
  const shares: number[] = [];
  let erased = 0;
  for (let top = 0; top < height; top += SQUARE) {
    for (let left = 0; left < width; left += SQUARE) {
      // The last square is a whole one too: a narrow strip may hold nothing but letters.
      const rows = squareAt(
        ink,
        width,
        Math.max(0, Math.min(left, width - SQUARE)),
        Math.max(0, Math.min(top, height - SQUARE)),
      );
      const share = inkIn(rows);
      if (share <= MOST_INK) {
        shares.push(share);
        continue;
      }
      for (const row of rows) row.fill(255);
      erased++;
    }
  }
  const inkLeft = shares.reduce((sum, share) => sum + share, 0) / shares.length;
  return erased > 0 && (shares.length < LEAST_LEFT * (shares.length + erased) || inkLeft > MOST_INK_LEFT);
}

function squareAt(ink: Buffer, width: number, left: number, top: number): Buffer[] {
  const right = Math.min(width, left + SQUARE);
  const count = Math.min(SQUARE, ink.length / width - top);
  return Array.from({ length: count }, (_, row) =>
    ink.subarray((top + row) * width + left, (top + row) * width + right),
  );
}

function inkIn(rows: readonly Buffer[]): number {
  let count = 0;
  for (const row of rows) for (const shade of row) if (shade < INK) count++;
  return count / (rows.length * rows[0]!.length);
}
