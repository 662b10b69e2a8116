import type { NarrationSegment } from '@shared/ai/types';
import {
  type AudioChunk,
  chunkSamples,
  encodeWav,
  isSilent,
  SPEECH_RATE,
  shiftSegments,
} from '@shared/docimport/video/narration';

export interface HeardNarration {
  heard: boolean;
  segments: NarrationSegment[];
}

/** The sound in one channel at the speech rate; empty when there is none that can be decoded. */
async function audioOf(bytes: Uint8Array): Promise<Float32Array> {
  // An offline context opens no sound device and decodes straight to its own rate. It takes the bytes away.
  const buffer = await new OfflineAudioContext(1, 1, SPEECH_RATE)
    .decodeAudioData(new Uint8Array(bytes).buffer)
    .catch(() => null);
  if (!buffer?.length) return new Float32Array();
  const mono = new OfflineAudioContext(1, buffer.length, SPEECH_RATE);
  const source = new AudioBufferSourceNode(mono, { buffer });
  source.connect(mono.destination);
  source.start();
  return (await mono.startRendering()).getChannelData(0);
}

async function transcribe({ start, samples }: AudioChunk, signal: AbortSignal): Promise<NarrationSegment[]> {
  const id = crypto.randomUUID();
  const cancel = () => void api.ai.cancel(id).catch(() => {});
  signal.addEventListener('abort', cancel);
  try {
    const seconds = samples.length / SPEECH_RATE;
    return shiftSegments(
      await api.ai.transcribeSegments(encodeWav(samples), 'audio/wav', seconds, id),
      start,
    );
  } finally {
    signal.removeEventListener('abort', cancel);
  }
}

/** Has the AI provider write down what is said. Silence is never sent. */
export async function listenToVideo(
  bytes: Uint8Array,
  onProgress: (done: number, total: number) => void,
  signal: AbortSignal,
): Promise<HeardNarration> {
  const samples = await audioOf(bytes);
  const chunks = isSilent(samples) ? [] : chunkSamples(samples).filter((chunk) => !isSilent(chunk.samples));
  const segments: NarrationSegment[] = [];
  for (const [index, chunk] of chunks.entries()) {
    if (signal.aborted) throw new Error('Cancelled');
    onProgress(index, chunks.length);
    segments.push(...(await transcribe(chunk, signal)));
  }
  return { heard: segments.length > 0, segments };
}
