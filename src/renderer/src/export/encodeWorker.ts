export interface EncodeRequest {
  picture: ImageBitmap;
  type: string;
  quality: number;
}

/** Reused: a discarded canvas keeps its pixels until a garbage collection, which a worker rarely needs. */
const canvas = new OffscreenCanvas(1, 1);

/** Answers each request with the file's bytes, or null when encoding failed. */
self.onmessage = async ({ data: { picture, type, quality } }: MessageEvent<EncodeRequest>) => {
  try {
    canvas.width = picture.width;
    canvas.height = picture.height;
    canvas.getContext('bitmaprenderer')!.transferFromImageBitmap(picture);
    const file = await canvas.convertToBlob({ type, quality });
    const buffer = await file.arrayBuffer();
    self.postMessage(new Uint8Array(buffer), { transfer: [buffer] });
  } catch {
    self.postMessage(null);
  }
};
