import type {
  NinjaConnectRequest,
  NinjaDiagnoseOptions,
  NinjaDocumentRow,
  NinjaDocumentSelection,
} from '../publish/ninjaone';
import { operations } from './operations';

/** `where` is "global" or "org:" and the organization's id, `path` the names of folders with "|" between them. */
export interface NinjaOneApi {
  /** Answers the account's label. */
  connect(request: NinjaConnectRequest): Promise<string>;
  disconnect(): Promise<void>;
  clientId(): Promise<string>;
  /** What the instance does with pictures in articles. */
  check(): Promise<'kept' | 'dropped'>;
  /** Answers a report in plain text. */
  diagnose(options: NinjaDiagnoseOptions): Promise<string>;
  folders(where: string, path: string): Promise<string[]>;
  browse(where: string, path: string): Promise<NinjaDocumentRow[]>;
  selectDocument(
    guideId: string,
    where: string,
    path: string,
    documentId: string,
  ): Promise<NinjaDocumentSelection>;
}

export const ninjaoneMethods = operations<NinjaOneApi>()(
  'connect',
  'disconnect',
  'clientId',
  'check',
  'diagnose',
  'folders',
  'browse',
  'selectDocument',
);
