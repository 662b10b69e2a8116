import type { PictureFile } from '../picture';

/** The slide's width. Lengths are in inches, font sizes in points, colours six digits without "#". */
export const W = 13.333;

export type Box = readonly [x: number, y: number, w: number, h: number];

export interface SlideRun {
  /** May hold line breaks. */
  text: string;
  size: number;
  color: string;
  bold?: boolean;
  italic?: boolean;
  strike?: boolean;
  /** In place of the deck's font. */
  font?: string;
  link?: string | null;
}

export interface SlideParagraph {
  runs: SlideRun[];
  list?: { ordered: boolean; level: number };
  /** Points. */
  spaceAfter?: number;
  /** The part of the text that gives it its direction; all of it unless given. */
  directedBy?: string;
}

export interface TextBox {
  kind: 'text';
  box: Box;
  paragraphs: SlideParagraph[];
  /** Names the slide in PowerPoint's outline. */
  title?: boolean;
  centered?: boolean;
  /** The middle unless given. */
  anchor?: 'top' | 'bottom';
  shrink?: boolean;
  /** Inner margin in points. */
  margin?: number;
}

export interface Figure {
  kind: 'rect' | 'ellipse';
  box: Box;
  fill?: string;
  line?: { color: string; width: number };
}

export interface SlidePicture {
  kind: 'picture';
  box: Box;
  file: PictureFile;
  alt: string;
}

export type Shape = TextBox | Figure | SlidePicture;

export interface Slide {
  background?: string;
  shapes: Shape[];
  notes?: string;
}

export interface Deck {
  title: string;
  font: string;
  accent: string;
  slides: Slide[];
}
