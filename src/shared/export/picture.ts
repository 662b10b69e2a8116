import type { Size } from '../geometry';
import type { ExportImageRef } from './document';

export interface PictureFile {
  bytes: Uint8Array;
  mime: string;
}

/** Width and height are in pixels. */
export type Picture = PictureFile & Size;

/** Returns null for a picture that the export does not hold. */
export type PictureLookup = (image: ExportImageRef) => Picture | null;
