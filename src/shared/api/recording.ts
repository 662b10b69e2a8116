import type {
  ClickLog,
  RecordingMoment,
  RecordingPreview,
  RecordingRecovery,
  RecordingSource,
} from '../recording';
import { operations } from './operations';

export interface RecordingApi {
  /** The unfinished recording found on disk. */
  recovery(): Promise<RecordingRecovery | null>;
  recover(): Promise<RecordingPreview>;
  /** Keeps what was recorded so far for a later recovery. */
  preserve(): Promise<void>;
  sources(): Promise<RecordingSource[]>;
  /** The page's next screen-capture request gets this source. */
  prepare(sourceId: string, mimeType: string): Promise<void>;
  append(bytes: Uint8Array): Promise<void>;
  finish(): Promise<RecordingPreview>;
  /** Answers the saved file's path, or null when cancelled. */
  save(name: string): Promise<string | null>;
  discard(): Promise<void>;
  /** `at` is in milliseconds since 1970. */
  mark(moment: RecordingMoment, at: number): Promise<void>;
  clicks(): Promise<ClickLog | null>;
  bytes(): Promise<Uint8Array>;
}

export const recordingMethods = operations<RecordingApi>()(
  'recovery',
  'recover',
  'preserve',
  'sources',
  'prepare',
  'append',
  'finish',
  'save',
  'discard',
  'mark',
  'clicks',
  'bytes',
);
