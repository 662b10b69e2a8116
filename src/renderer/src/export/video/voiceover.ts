import type { ExportDocument } from '@shared/export/document';
import type { VideoOptions } from '@shared/export/options';
import { defaultVoice } from '@shared/export/video/guideVoice';
import { narrationFor } from '@shared/export/video/narration';
import { SAMPLE_RATE } from '@shared/export/video/soundtrack';
import type { SpeechSource } from '@shared/speech';
import { stopIfCancelled, unlessCancelled } from '../cancelled';
import { decodeSpeech } from './decodeSpeech';

export const TITLE_CLIP = '__title';
const MOST_CHARACTERS = 1500;

/** One channel at `SAMPLE_RATE`; several are averaged. */
async function decodeAudio(bytes: Uint8Array): Promise<Float32Array> {
  const buffer = await decodeSpeech(new OfflineAudioContext(1, 1, SAMPLE_RATE), bytes);
  const mono = new Float32Array(buffer.length);
  for (let channel = 0; channel < buffer.numberOfChannels; channel += 1) {
    const samples = buffer.getChannelData(channel);
    for (let at = 0; at < mono.length; at += 1) mono[at]! += samples[at]! / buffer.numberOfChannels;
  }
  return mono;
}

/** Samples by voice and text. AI voices are paid for, so no text is spoken twice. */
export type SpokenTexts = Map<string, Promise<Float32Array>>;

function speak(
  text: string,
  source: SpeechSource,
  voice: string,
  spoken: SpokenTexts,
): Promise<Float32Array> {
  const key = JSON.stringify([source, voice, text]);
  const known = spoken.get(key);
  if (known) return known;
  const clip = api.speech.speak(text, source, voice, 1).then(decodeAudio);
  spoken.set(key, clip);
  clip.catch(() => spoken.delete(key));
  return clip;
}

/** The spoken clips by step id, and the title's under `TITLE_CLIP`. */
export async function recordVoiceover(
  doc: ExportDocument,
  { voiceover, voice, narration }: VideoOptions,
  spoken: SpokenTexts,
  signal: AbortSignal | undefined,
  onProgress: (done: number, total: number) => void,
): Promise<Map<string, Float32Array>> {
  const clips = new Map<string, Float32Array>();
  if (voiceover === 'none') return clips;
  const steps = doc.steps.map(({ id, title, text, content }) => ({
    id,
    text: narrationFor(title, text, content ? 'title-description' : narration).slice(0, MOST_CHARACTERS),
  }));
  const jobs = [{ id: TITLE_CLIP, text: doc.title.trim() }, ...steps].filter(({ text }) => text);
  const whole = jobs.map(({ text }) => text).join('\n');
  const speaker = voice || voiceover === 'ai' ? voice : defaultVoice(whole, await api.speech.voices());
  for (const [index, { id, text }] of jobs.entries()) {
    stopIfCancelled(signal);
    onProgress(index, jobs.length);
    const samples = await unlessCancelled(speak(text, voiceover, speaker, spoken), signal);
    if (samples.length > 0) clips.set(id, samples);
  }
  return clips;
}
