import { applyPalette, GIFEncoder, quantize } from 'gifenc';
import { answerCalls } from '../video/workerCalls';

/** An RGBA frame to append, which is answered with its buffer, or "finish", which is answered with the file. */
export type GifRequest = { pixels: ArrayBuffer; width: number; height: number; delay: number } | 'finish';

/** The default, rgb565, tints white differently in each frame, which flickers. */
const format = 'rgb444';
const FOREVER = 0;

const gif = GIFEncoder();

answerCalls((request: GifRequest) => {
  if (request === 'finish') {
    gif.finish();
    return gif.bytes();
  }
  const { pixels, width, height, delay } = request;
  const data = new Uint8ClampedArray(pixels);
  const palette = quantize(data, 256, { format });
  gif.writeFrame(applyPalette(data, palette, format), width, height, { palette, delay, repeat: FOREVER });
  return pixels;
});
