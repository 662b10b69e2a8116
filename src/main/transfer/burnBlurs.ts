import { blurDeviation } from '@shared/annotations/blurDeviation';
import type { HiddenArea } from '@shared/annotations/hiddenAreas';
import { lettersUnder, type Pixels } from '@shared/annotations/lettersUnder';
import { pixelBlock } from '@shared/annotations/pixelBlock';
import type { Rect, Size } from '@shared/geometry';
import { growRect, intersect, wholePixels } from '@shared/rects';
import type { OverlayOptions, Sharp } from 'sharp';

/** Takes the place of what is covered whole, and lies under what is see-through. */
const COVER = '#94a3b8';

const MOST_DEVIATION = 30;

/** Writes the picture with nothing left of what the blurs hide. They hide it as strongly as in an export. */
export async function burnBlurs(from: string, blurs: readonly HiddenArea[], to: string): Promise<void> {
  const { default: sharp } = await import('sharp');
  // Browsers show as much of a damaged picture as there is.
  const file = sharp(from, { failOn: 'none' });
  // They ignore the camera's note of the way up in WebP.
  const upright = (await file.metadata()).format === 'webp' ? file : file.autoOrient();
  const decoded = upright.toColourspace('srgb').ensureAlpha();
  const { data, info } = await decoded.raw().toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  const open = () => sharp(data, { raw: { width, height, channels } });
  const pixels: Pixels = {
    width,
    height,
    read({ x, y, ...area }) {
      const starts = Array.from({ length: area.height }, (_, row) => ((y + row) * width + x) * channels);
      return Buffer.concat(starts.map((start) => data.subarray(start, start + area.width * channels)));
    },
  };
  const patches: OverlayOptions[] = [];
  // Another blur would show the picture through a solid cover beneath it.
  for (const blur of blurs.toSorted((a, b) => Number(a.mode === 'solid') - Number(b.mode === 'solid'))) {
    const area = intersect({ x: 0, y: 0, width, height }, wholePixels(blur));
    if (!area) continue;
    // Exports crop the blurred picture: what is cropped makes no blur stronger.
    const others = blurs.filter((other) => other !== blur && !other.isCropped);
    const patch = await hidden(open(), blur, area, (own) => lettersUnder(own, others, pixels), info);
    const { data: input, info: raw } = await patch
      .flatten({ background: COVER })
      .raw()
      .toBuffer({ resolveWithObject: true });
    patches.push({ input, raw, left: area.x, top: area.y });
  }
  const burned = open().composite(patches);
  await (to.endsWith('.jpg') ? burned.jpeg({ quality: 90 }) : burned.png()).toFile(to);
}

async function hidden(
  picture: Sharp,
  blur: HiddenArea,
  area: Rect,
  lettersIn: (own: Rect) => Size,
  whole: Size,
): Promise<Sharp> {
  const { default: sharp } = await import('sharp');
  const { width, height } = area;
  if (blur.mode === 'solid') return sharp({ create: { width, height, channels: 3, background: COVER } });
  if (blur.mode === 'pixelate') {
    const block = pixelBlock(lettersIn(area));
    const blocks = (length: number) => Math.max(1, Math.round(length / block));
    const small = await cut(picture, area)
      .resize(blocks(width), blocks(height), { fit: 'fill', kernel: 'linear' })
      .png()
      .toBuffer();
    return sharp(small).resize(width, height, { fit: 'fill', kernel: 'nearest' });
  }
  // What lies around a blur shows in its edge.
  const deviation = blurDeviation(lettersIn(blur), whole);
  const around = intersect({ x: 0, y: 0, ...whole }, growRect(area, 3 * deviation))!;
  // A strong blur takes minutes, and leaves nothing that a small picture could not show.
  const scale = Math.max(1, deviation / MOST_DEVIATION);
  const sized = (image: Sharp, { width, height }: Size) =>
    scale > 1 ? image.resize({ width: Math.ceil(width), height: Math.ceil(height), fit: 'fill' }) : image;
  const small = { width: around.width / scale, height: around.height / scale };
  const blurred = await sized(cut(picture, around), small)
    .blur(deviation / scale)
    .png()
    .toBuffer();
  const inside = { ...area, x: area.x - around.x, y: area.y - around.y };
  return cut(sized(sharp(blurred), around), inside);
}

function cut(picture: Sharp, { x: left, y: top, width, height }: Rect): Sharp {
  return picture.extract({ left, top, width, height });
}
