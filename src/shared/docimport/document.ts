// What every reader makes of its file.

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

export interface ImportedImage {
  bytes: Uint8Array;
  mime: string;
  /** Video frames only. */
  width?: number;
  height?: number;
  /** A Word file keeps the whole of a cropped picture; this crop has yet to be applied. */
  crop?: Crop;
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
