import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { deflate } from 'node:zlib';
import type { ExportFile } from '@shared/export/job';
import { safeRelative } from '../export/names';

/**
 * Most of the time of printing a guide goes into packing its screenshots, one after the other. The engine takes
 * JPEG files over as they are, though: so flat ones of the same size stand in for the screenshots while it prints,
 * and the screenshots, packed meanwhile by all processors, take their places in the finished file.
 */

/** One fewer than Node's thread pool has: the files that the engine prints meanwhile are read through it too. */
const THREADS = 3;

interface PackedPicture {
  width: number;
  height: number;
  /** Compressed RGB. */
  data: Uint8Array;
}

/** By their paths in the export. Those that are see-through, or no PNG files, are left to the engine. */
export type PackedPictures = Map<string, PackedPicture>;

export async function packPictures(files: readonly ExportFile[]): Promise<PackedPictures> {
  const packed: PackedPictures = new Map();
  const waiting = files.filter(({ path }) => path.endsWith('.png'));
  const work = async () => {
    for (let file = waiting.pop(); file; file = waiting.pop()) {
      const picture = await pack(file.data);
      if (picture) packed.set(file.path, picture);
    }
  };
  // Unpacked pictures are large: only a few are in memory at a time.
  await Promise.all(Array.from({ length: THREADS }, work));
  return packed;
}

async function pack(png: ExportFile['data']): Promise<PackedPicture | null> {
  const { default: sharp } = await import('sharp');
  const image = sharp(png).toColourspace('srgb').ensureAlpha().raw();
  const { data, info } = await image.toBuffer({ resolveWithObject: true });
  const colors = withoutAlpha(data);
  return colors && { width: info.width, height: info.height, data: await promisify(deflate)(colors) };
}

/** Turns RGBA into RGB in place; null when a pixel is see-through. */
function withoutAlpha(pixels: Uint8Array): Uint8Array | null {
  let length = 0;
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at + 3] !== 0xff) return null;
    pixels[length++] = pixels[at]!;
    pixels[length++] = pixels[at + 1]!;
    pixels[length++] = pixels[at + 2]!;
  }
  return pixels.subarray(0, length);
}

/** How a comment begins in a JPEG file. */
export const COMMENT = [0xff, 0xfe];

/** Writes the stand-ins beside the pictures; answers the page that shows them. */
export async function placeStandIns(root: string, html: string, pictures: PackedPictures): Promise<string> {
  const { default: sharp } = await import('sharp');
  const flat = new Map<string, Promise<Buffer>>();
  for (const [path, { width, height }] of pictures) {
    const size = `${width} ${height}`;
    const create = { width, height, channels: 3, background: '#ffffff' } as const;
    if (!flat.has(size)) flat.set(size, sharp({ create }).jpeg().toBuffer());
    const jpeg = (await flat.get(size)) as Buffer;
    // The picture's path in a comment tells the one from the other.
    const name = Buffer.from(path);
    const comment = Buffer.from([...COMMENT, (name.length + 2) >> 8, (name.length + 2) & 0xff]);
    const file = Buffer.concat([jpeg.subarray(0, 2), comment, name, jpeg.subarray(2)]);
    await writeFile(join(root, `${safeRelative(path)}.jpg`), file);
  }
  return html.replace(/<img src="([^"]+)"/g, (tag, path) =>
    pictures.has(path) ? `<img src="${path}.jpg"` : tag,
  );
}
