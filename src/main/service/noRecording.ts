import type { ServedApi } from '@shared/api';
import { PlainError } from '../errors';

function unavailable(): never {
  throw new PlainError('Screen recording is unavailable.');
}

/** Answers pages where the screen cannot be recorded. */
export const noRecording: ServedApi['recording'] = {
  recovery: () => null,
  recover: unavailable,
  preserve() {},
  sources: () => [],
  prepare: unavailable,
  append: unavailable,
  finish: unavailable,
  save: unavailable,
  discard() {},
  mark() {},
  clicks: () => null,
  bytes: unavailable,
};
