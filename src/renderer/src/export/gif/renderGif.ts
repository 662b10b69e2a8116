import type { ExportDocument } from '@shared/export/document';
import { gifLayout } from '@shared/export/gif/layout';
import { stepShots } from '@shared/export/gif/shots';
import type { ExportOptions } from '@shared/export/options';
import type { Picture, PictureLookup } from '@shared/export/picture';
import { stopIfCancelled } from '../cancelled';
import { decodePicture, Surface } from '../video/surface';
import { drawCaption, drawCard, drawPart } from './drawFrames';
import { GifWriter } from './gifWriter';

const TITLE_MS = 1600;

interface GifInput {
  doc: ExportDocument;
  options: ExportOptions;
  image: PictureLookup;
  /** Receives the length of one loop in seconds. */
  onMetadata?: (seconds: number) => void;
  signal?: AbortSignal;
  onProgress?: (done: number, total: number) => void;
}

/** Draws the frames in the page, while workers quantise the ones before. */
export async function renderGif(input: GifInput): Promise<Uint8Array> {
  const { doc, options, image, signal, onProgress } = input;
  const { gif } = options;
  const steps = doc.steps.flatMap((step) => {
    const file = step.image && image(step.image);
    return file ? [{ ...step, file }] : [];
  });
  if (steps.length === 0) throw new Error('This guide has no screenshots to put in a GIF');

  const files = steps.map(({ file }) => file);
  const layout = gifLayout(files, gif);
  const surface = new Surface(layout, options);
  const writer = new GifWriter(signal);
  let length = 0;
  const writeFrame = async (delay: number) => {
    await writer.add(surface.canvas, delay);
    length += Math.round(delay);
  };

  // Each picture is decoded while the frames before it are drawn.
  const decodeAhead = (file: Picture | undefined) => {
    const decoding = file && decodePicture(file);
    decoding?.catch(() => {});
    return decoding;
  };
  let next = decodeAhead(files[0]);

  try {
    if (gif.titleCard) {
      drawCard(surface, layout, doc.title, steps.length === 1 ? '1 step' : `${steps.length} steps`);
      await writeFrame(TITLE_MS);
    }
    for (const [index, { hotspot, number, title }] of steps.entries()) {
      stopIfCancelled(signal);
      onProgress?.(index, steps.length);
      const picture = await next!;
      next = decodeAhead(files[index + 1]);
      try {
        for (const { part, delay } of stepShots(hotspot, picture, layout.width / layout.pictureHeight, gif)) {
          drawPart(surface, layout, picture, part);
          if (gif.captions) drawCaption(surface, layout, options.numbering ? number : '', title);
          await writeFrame(delay);
        }
      } finally {
        picture.close();
      }
    }
    onProgress?.(steps.length, steps.length);
    const bytes = await writer.finish();
    input.onMetadata?.(length / 1000);
    return bytes;
  } finally {
    next?.then((picture) => picture.close()).catch(() => {});
    writer.close();
    surface.release();
  }
}
