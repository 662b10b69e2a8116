import { applyPalette, GIFEncoder, quantize } from 'gifenc';
import { answerCalls } from '../video/workerCalls';

/** A frame to append, or "finish", which is answered with the file. */
export type GifRequest = { pixels: ImageData; delay: number } | 'finish';

/** The default, rgb565, tints white differently in each frame, which flickers. */
const format = 'rgb444';
const FOREVER = 0;

const gif = GIFEncoder();

answerCalls((request: GifRequest) => {
  if (request === 'finish') {
    gif.finish();
    return gif.bytes();
  }
  const { data, width, height } = request.pixels;
  const palette = quantize(data, 256, { format });
  const settings = { palette, delay: request.delay, repeat: FOREVER };
  return gif.writeFrame(applyPalette(data, palette, format), width, height, settings);
});
