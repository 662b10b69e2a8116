import type { AiRequest, AiStatus, NarrationSegment } from '../ai/types';
import { operations } from './operations';

export interface AiApi {
  status(): Promise<AiStatus>;
  /** Keeps the current provider's key; null forgets it. */
  setKey(key: string | null): Promise<void>;
  /** Answers the provider's short reply. */
  test(): Promise<string>;
  models(): Promise<string[]>;
  complete(request: AiRequest): Promise<string>;
  cancel(requestId: string): Promise<void>;
  transcribe(audio: Uint8Array, mimeType: string): Promise<string>;
  transcribeSegments(
    audio: Uint8Array,
    mimeType: string,
    seconds: number,
    requestId: string,
  ): Promise<NarrationSegment[]>;
}

export const aiMethods = operations<AiApi>()(
  'status',
  'setKey',
  'test',
  'models',
  'complete',
  'cancel',
  'transcribe',
  'transcribeSegments',
);
