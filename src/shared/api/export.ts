import type { ExportJob, ExportTarget } from '../export/job';
import type { ExportFormat } from '../export/options';
import { operations } from './operations';

export interface ExportApi {
  chooseTarget(format: ExportFormat, suggestedName: string): Promise<ExportTarget | null>;
  /** A folder for several guides. */
  chooseFolder(): Promise<string | null>;
  /** Answers the path of the main file, or null when cancelled. */
  write(job: ExportJob): Promise<string | null>;
  /** Stops the export or publication with this id. */
  cancel(jobId: string): Promise<void>;
  copyImage(png: Uint8Array): Promise<void>;
  /** With empty HTML only the text is copied. */
  copyRich(html: string, text: string): Promise<void>;
  /** False when cancelled. */
  saveImage(png: Uint8Array, suggestedName: string): Promise<boolean>;
  reveal(path: string): Promise<void>;
  open(path: string): Promise<void>;
  /** Keeps a document for a preview frame and answers its address. */
  preview(html: string | Uint8Array): Promise<string>;
  /** Prints the job and writes nothing. Answers null when cancelled. */
  renderPdf(job: ExportJob): Promise<Uint8Array | null>;
}

export const exportMethods = operations<ExportApi>()(
  'chooseTarget',
  'chooseFolder',
  'write',
  'cancel',
  'copyImage',
  'copyRich',
  'saveImage',
  'reveal',
  'open',
  'preview',
  'renderPdf',
);
