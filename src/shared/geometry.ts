/**
 * Four coordinate systems meet in the app. The optional `space` field exists only in the types:
 * a plain `{ x, y }` literal fits any of them, but a value of one cannot be passed off as another.
 */
export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export type Rect = Point & Size;

interface In<Space extends string> {
  readonly space?: Space;
}

/** Physical screen pixels, as grabs, hooks and window managers count them. */
export type PhysicalPoint = Point & In<'physical'>;
export type PhysicalRect = Rect & In<'physical'>;

/** Device-independent pixels, as window bounds and page layout count them. */
export type DipPoint = Point & In<'dip'>;
export type DipRect = Rect & In<'dip'>;

/** Pixels of a captured picture, origin at its top-left corner. */
export type ImagePoint = Point & In<'image'>;
export type ImageRect = Rect & In<'image'>;

/** Pixels of the image editor's zoomed canvas, origin at the top-left corner of what it shows. */
export type CanvasPoint = Point & In<'canvas'>;
export type CanvasRect = Rect & In<'canvas'>;
