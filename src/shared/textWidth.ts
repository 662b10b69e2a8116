let ruler: CanvasRenderingContext2D | null | undefined;

function getRuler(): CanvasRenderingContext2D | null {
  if (ruler === undefined) {
    ruler = typeof document === 'undefined' ? null : document.createElement('canvas').getContext('2d');
    // Widths that grow evenly with the font size, as the drawing's own text does at any zoom.
    if (ruler) ruler.textRendering = 'geometricPrecision';
  }
  return ruler;
}

export interface Font {
  /** A CSS font list. */
  family: string;
  size: number;
  bold: boolean;
  italic: boolean;
}

/** In the unit of the font's size. Estimated where there is no canvas. */
export function textWidth(text: string, { family, size, bold, italic }: Font): number {
  const context = getRuler();
  if (!context) return text.length * size * 0.55;
  context.font = `${italic ? 'italic ' : ''}${bold ? '700' : '400'} ${size}px ${family}`;
  return context.measureText(text).width;
}
