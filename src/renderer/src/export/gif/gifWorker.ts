import { applyPalette, GIFEncoder, quantize } from 'gifenc';
import { answerCalls } from '../video/workerCalls';

export interface GifFrame {
  /** RGBA. */
  pixels: ArrayBuffer;
  width: number;
  height: number;
  delay: number;
  /** The first frame brings the file's header. */
  first: boolean;
}

export interface EncodedFrame {
  /** The frame's part of the file. */
  bytes: Uint8Array<ArrayBuffer>;
  /** Handed back for the next frame. */
  pixels: ArrayBuffer;
}

/** The default, rgb565, tints white differently in each frame, which flickers. */
const format = 'rgb444';
const FOREVER = 0;

function encode({ pixels, width, height, delay, first }: GifFrame): EncodedFrame {
  const data = new Uint8ClampedArray(pixels);
  const palette = quantize(data, 256, { format });
  const gif = GIFEncoder({ auto: false });
  if (first) gif.writeHeader();
  gif.writeFrame(applyPalette(data, palette, format), width, height, {
    palette,
    delay,
    first,
    repeat: FOREVER,
  });
  return { bytes: gif.bytes(), pixels };
}

answerCalls(encode, ({ pixels }) => [pixels]);
