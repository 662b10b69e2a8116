export interface EncodeRequest {
  picture: ImageBitmap;
  type: string;
  quality: number;
}

/** Answers each request with the file's bytes, or null when encoding failed. */
self.onmessage = async ({ data: { picture, type, quality } }: MessageEvent<EncodeRequest>) => {
  try {
    const canvas = new OffscreenCanvas(picture.width, picture.height);
    const context = canvas.getContext('bitmaprenderer')!;
    context.transferFromImageBitmap(picture);
    const file = await canvas.convertToBlob({ type, quality });
    // Frees the pixels without waiting for the garbage collector.
    context.transferFromImageBitmap(null);
    const buffer = await file.arrayBuffer();
    self.postMessage(new Uint8Array(buffer), { transfer: [buffer] });
  } catch {
    self.postMessage(null);
  }
};
