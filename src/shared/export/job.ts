import type { ExportFormat } from './options';
import type { PdfSettings } from './pdfSettings';

export interface ExportFile {
  /** Relative, with "/" between folders. */
  path: string;
  data: string | Uint8Array;
}

export interface ExportTarget {
  dir: string;
  /** Without extension. */
  name: string;
}

/** What a page hands to the core to write or print. */
export interface ExportJob {
  /** By which the page can cancel it. */
  id?: string;
  format: ExportFormat;
  target: ExportTarget;
  files: ExportFile[];
  /** Path of the main file among `files`. */
  main: string;
  /** Required for PDF. */
  pdf?: PdfSettings;
  /** One of several exports: never replaces a file. */
  batch?: boolean;
  /** Images only: one ZIP file. */
  archive?: boolean;
}
