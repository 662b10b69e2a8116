declare module 'gifenc' {
  type Palette = number[][];
  type Format = 'rgb565' | 'rgb444' | 'rgba4444';

  export function quantize(rgba: Uint8ClampedArray, colors: number, options: { format: Format }): Palette;
  export function applyPalette(rgba: Uint8ClampedArray, palette: Palette, format: Format): Uint8Array;
  export function GIFEncoder(options: { auto: false }): {
    writeHeader(): void;
    writeFrame(
      indexes: Uint8Array,
      width: number,
      height: number,
      options: { palette: Palette; delay: number; first: boolean; repeat: number },
    ): void;
    bytes(): Uint8Array<ArrayBuffer>;
  };
}
