import sharp from 'sharp';
import { lostLetters } from './lostLetters';
import { pictureOf, type ReadablePicture } from './readablePicture';

/** Brings letters of 50 to 200 pixels to the size of ordinary print. */
const SHRINK = 4;
/** Paler pixels are the soft edges of letters. */
const EDGE = 176;
/** Fewer shapes of one height side by side may be icons. */
const FEWEST = 3;

/** The picture with a smaller copy for OCR, which misreads large print. Nothing where there is none. */
export async function largePrint(picture: ReadablePicture): Promise<ReadablePicture | undefined> {
  const { width, height, grey } = picture;
  const { data, info } = await sharp(grey, { raw: { width, height, channels: 1 } })
    .resize({ width: Math.ceil(width / SHRINK) })
    .toColourspace('b-w')
    .raw()
    .toBuffer({ resolveWithObject: true });
  const small = await pictureOf(data, info.width, info.height);
  if (!hasLetters(small)) return undefined;
  return {
    ...picture,
    async enlarged(kind) {
      const { png, scale } = await small.enlarged(kind);
      return { png, scale: (scale * info.width) / width };
    },
  };
}

/** Whether letters are as high in the smaller copy as those of headings are elsewhere. */
function hasLetters({ ink, width, height }: ReadablePicture): boolean {
  const blank = Buffer.alloc(ink.length, 255);
  const grey = Buffer.from(ink.map((shade) => (shade < EDGE ? 0 : 255)));
  // On a blank page all letters are lost.
  const letters = lostLetters({ grey, width, height }, blank, blank);
  return letters.some(
    (one) =>
      letters.filter((other) => Math.abs(other.y - one.y) <= 1 && Math.abs(other.height - one.height) <= 1)
        .length >= FEWEST,
  );
}
