import { GIFEncoder } from 'gifenc';
import { answerCalls } from '../video/workerCalls';
import { reduceColors } from './reduceColors';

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

const FOREVER = 0;

function encode({ pixels, width, height, delay, first }: GifFrame): EncodedFrame {
  const { palette, indexes } = reduceColors(pixels);
  const gif = GIFEncoder({ auto: false });
  if (first) gif.writeHeader();
  gif.writeFrame(indexes, width, height, { palette, delay, first, repeat: FOREVER });
  return { bytes: gif.bytes(), pixels };
}

answerCalls(encode, ({ pixels }) => [pixels]);
