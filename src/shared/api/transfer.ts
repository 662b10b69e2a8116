import type { FolgeLibrary, ImportOptions, ImportPreview, ImportResult } from '../transfer';
import { operations } from './operations';

/** Choosers answer null when the person cancelled. */
export interface TransferApi {
  chooseFiles(): Promise<string[] | null>;
  inspect(paths: string[]): Promise<ImportPreview>;
  import(paths: string[], options: ImportOptions): Promise<ImportResult>;
  /** Null when that program's library is not on this computer. */
  findFolge(): Promise<FolgeLibrary | null>;
  importFolge(options: ImportOptions): Promise<ImportResult>;
  /** Writes one guide file per guide and answers their paths. */
  share(guideIds: string[]): Promise<string[] | null>;
  chooseDocument(): Promise<string | null>;
  readDocument(path: string): Promise<Uint8Array>;
}

export const transferMethods = operations<TransferApi>()(
  'chooseFiles',
  'inspect',
  'import',
  'findFolge',
  'importFolge',
  'share',
  'chooseDocument',
  'readDocument',
);
