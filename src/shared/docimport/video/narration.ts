import type { NarrationSegment } from '../../ai/types';
import { cleanText } from '../text';

export const SPEECH_RATE = 16_000;

const CHUNK_SAMPLES = 480 * SPEECH_RATE;
const SILENCE = 0.004;
/** People go on talking about a step for a moment after it. */
const TAIL_SECONDS = 1.5;
const LONGEST = 600;

export interface AudioChunk {
  /** Seconds into the video. */
  start: number;
  samples: Float32Array;
}

export function isSilent(samples: Float32Array): boolean {
  const stride = Math.max(1, Math.floor(samples.length / 50_000));
  let squares = 0;
  for (let at = 0; at < samples.length; at += stride) squares += samples[at]! ** 2;
  return !samples.length || Math.sqrt(squares / Math.ceil(samples.length / stride)) < SILENCE;
}

export function chunkSamples(samples: Float32Array): AudioChunk[] {
  const chunks: AudioChunk[] = [];
  for (let at = 0; at < samples.length; at += CHUNK_SAMPLES)
    chunks.push({ start: at / SPEECH_RATE, samples: samples.subarray(at, at + CHUNK_SAMPLES) });
  return chunks;
}

/** Mono 16-bit PCM. */
export function encodeWav(samples: Float32Array): Uint8Array {
  const bytes = new Uint8Array(44 + samples.length * 2);
  const view = new DataView(bytes.buffer);
  const tag = (at: number, text: string) => bytes.set(new TextEncoder().encode(text), at);
  tag(0, 'RIFF');
  view.setUint32(4, bytes.length - 8, true);
  tag(8, 'WAVEfmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, 1, true);
  view.setUint32(24, SPEECH_RATE, true);
  view.setUint32(28, SPEECH_RATE * 2, true);
  view.setUint16(32, 2, true);
  view.setUint16(34, 16, true);
  tag(36, 'data');
  view.setUint32(40, samples.length * 2, true);
  for (let at = 0; at < samples.length; at += 1)
    view.setInt16(44 + at * 2, Math.round(Math.max(-1, Math.min(1, samples[at]!)) * 32_767), true);
  return bytes;
}

export const shiftSegments = (segments: NarrationSegment[], offset: number) =>
  segments.map(({ start, end, text }) => ({ start: start + offset, end: end + offset, text }));

/** What was said for each step, given the steps' times. */
export function narrationForSteps(segments: NarrationSegment[], times: number[]): string[] {
  const spoken = times.map((): string[] => []);
  const timed = segments.filter(({ start, end }) => Number.isFinite(start) && Number.isFinite(end));
  for (const { start, end, text } of timed.sort((a, b) => a.start - b.start)) {
    const middle = (start + Math.max(start, end)) / 2;
    // Speech after the last step gives -1, which is the last step.
    spoken.at(times.findIndex((time) => time + TAIL_SECONDS >= middle))?.push(text);
  }
  return spoken
    .map((texts) => cleanText(texts.join(' ')))
    .map((text) => (text.length > LONGEST ? `${text.slice(0, LONGEST - 1).trimEnd()}…` : text));
}
