import { readFileSync } from 'node:fs';

/** One size of an icon, four bytes a pixel in the order alpha, red, green, blue. */
interface IconPicture {
  width: number;
  height: number;
  pixels: Buffer;
}

const ENTRY_BYTES = 16;
const PNG_MARK = 0x474e5089;

/** The sizes of an .ico file that hold plain pixels; none when the file is missing or damaged. */
export function readIcon(path: string): IconPicture[] {
  try {
    const file = readFileSync(path);
    const entries = Array.from({ length: file.readUInt16LE(4) }, (_, index) => 6 + index * ENTRY_BYTES);
    return entries.flatMap((entry) => {
      const bitmap = file.subarray(file.readUInt32LE(entry + 12));
      const bits = file.readUInt16LE(entry + 6);
      return bits === 32 && bitmap.readUInt32LE(0) !== PNG_MARK ? [readBitmap(bitmap)] : [];
    });
  } catch {
    return [];
  }
}

/** Rows are stored from the bottom up, as blue, green, red and alpha. */
function readBitmap(bitmap: Buffer): IconPicture {
  const start = bitmap.readUInt32LE(0);
  const width = bitmap.readUInt32LE(4);
  // The height counts the mask that follows the picture too.
  const height = bitmap.readUInt32LE(8) / 2;
  const pixels = Buffer.alloc(width * height * 4);
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++)
      pixels.writeUInt32BE(
        bitmap.readUInt32LE(start + (y * width + x) * 4),
        ((height - 1 - y) * width + x) * 4,
      );
  return { width, height, pixels };
}
