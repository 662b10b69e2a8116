import { fontStack } from '@shared/brand';
import { inkOn, safeAccent } from '@shared/colors';
import { textDirection } from '@shared/export/direction';
import type { ExportOptions } from '@shared/export/options';
import type { Picture } from '@shared/export/picture';
import { wrapText } from '@shared/export/video/wrapText';
import type { Rect, Size } from '@shared/geometry';

export const INK = '#0f172a';
export const WHITE = '#ffffff';

/** The edge at which a text begins, and all that stands with it. */
export function startOf(text: string, left: number, right: number): { align: 'left' | 'right'; x: number } {
  return textDirection(text) === 'rtl' ? { align: 'right', x: right } : { align: 'left', x: left };
}

export function decodePicture({ bytes, mime }: Picture, options?: ImageBitmapOptions) {
  return createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>], { type: mime }), options);
}

/** The canvas on which the frames of a video or a GIF are drawn, with the export's font and accent. */
export class Surface {
  readonly canvas: OffscreenCanvas;
  readonly context: OffscreenCanvasRenderingContext2D;
  readonly accent: string;
  /** The colour for text on the accent. */
  readonly onAccent: string;
  private readonly fonts: string;

  constructor({ width, height }: Size, { font, accent }: Pick<ExportOptions, 'font' | 'accent'>) {
    this.canvas = new OffscreenCanvas(width, height);
    // Every frame is read back, which is far slower from a GPU canvas.
    this.context = this.canvas.getContext('2d', { alpha: false, willReadFrequently: true })!;
    this.accent = safeAccent(accent);
    this.onAccent = inkOn(this.accent);
    this.fonts = fontStack(font);
  }

  fill(color: string, { x, y, width, height }: Rect, radius = 0): void {
    this.context.fillStyle = color;
    if (radius === 0) {
      // Several times faster than the same rectangle as a path.
      this.context.fillRect(x, y, width, height);
      return;
    }
    this.context.beginPath();
    this.context.roundRect(x, y, width, height, radius);
    this.context.fill();
  }

  clear(color: string): void {
    this.fill(color, { x: 0, y: 0, width: this.canvas.width, height: this.canvas.height });
  }

  /** Sets the style of the text that is measured or written next. */
  font(weight: number, size: number, align: CanvasTextAlign, baseline: CanvasTextBaseline): void {
    this.context.font = `${weight} ${size}px ${this.fonts}`;
    this.context.textAlign = align;
    this.context.textBaseline = baseline;
  }

  measure = (text: string): number => this.context.measureText(text).width;

  wrap(text: string, width: number, maxLines: number): string[] {
    return wrapText(this.measure, text, width, maxLines);
  }

  /** Returns the `y` of the line that would follow. */
  write(color: string, lines: string[], x: number, y: number, lineHeight = 0): number {
    this.context.fillStyle = color;
    this.context.direction = textDirection(lines.join(' '));
    for (const [index, line] of lines.entries()) this.context.fillText(line, x, y + index * lineHeight);
    return y + lines.length * lineHeight;
  }

  /** Frees the pixels without waiting for the garbage collector. */
  release(): void {
    this.canvas.width = 0;
  }
}
