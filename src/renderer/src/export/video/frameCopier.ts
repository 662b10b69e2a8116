/**
 * Copies a canvas into video frames. A frame made straight from a canvas shares its pixels, so the next
 * stroke would move the canvas to newly allocated memory, which costs more than drawing and encoding
 * together. Frames made from a buffer come from a pool.
 */
export function frameCopier(): (canvas: OffscreenCanvas) => Promise<VideoFrame> {
  let pixels: Uint8Array | undefined;
  return async (canvas) => {
    const shared = new VideoFrame(canvas, { timestamp: 0 });
    try {
      pixels ??= new Uint8Array(shared.allocationSize());
      await shared.copyTo(pixels);
      const { format, codedWidth, codedHeight } = shared;
      const colorSpace = shared.colorSpace.toJSON();
      return new VideoFrame(pixels, { format: format!, codedWidth, codedHeight, colorSpace, timestamp: 0 });
    } finally {
      shared.close();
    }
  };
}
