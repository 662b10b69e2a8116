// What every reader makes of its file.
import type { Rect } from '../geometry';

export interface ParagraphBlock {
  kind: 'para';
  text: string;
  html: string;
  list?: { ordered: boolean; level: number };
  /** Names the picture or table beside it. */
  caption?: boolean;
}

export interface HeadingBlock {
  kind: 'heading';
  /** 0 for a title. */
  level: number;
  text: string;
}

export type DocumentBlock = HeadingBlock | ParagraphBlock | { kind: 'image'; image: number };

/** The share (0 to 1) that is cut off each side. */
export interface Crop {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** A shape that hides a part of a picture. Its box is a share (0 to 1) of the picture as it is shown. */
export interface Cover extends Rect {
  /** As `#rrggbbaa`. */
  color: string;
  ellipse: boolean;
}

/** In the order in which they are applied. */
export interface PictureEdits {
  crop?: Crop | undefined;
  flip?: { across: boolean; down: boolean } | undefined;
  /** Clockwise. */
  quarterTurns?: number | undefined;
  covers?: Cover[] | undefined;
}

export interface ImportedImage {
  bytes: Uint8Array;
  mime: string;
  /** Video frames only. */
  width?: number;
  height?: number;
  /** A Word file keeps the picture as it was before these; they have yet to be applied. */
  edits?: PictureEdits;
}

/** In seconds, one time per screenshot. */
export interface VideoTiming {
  times: number[];
  duration: number;
}

export interface ImportedDocument {
  title: string;
  blocks: DocumentBlock[];
  images: ImportedImage[];
  /** A sentence for the person on what was left out. */
  leftOut?: string;
  video?: VideoTiming;
}

/** Its message is a sentence for the person. */
export class DocumentError extends Error {}
