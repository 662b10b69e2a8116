// The OpenAI-style speech endpoints.
import { defaultAiSettings, type NarrationSegment, providerInfo } from '@shared/ai/types';
import { type JsonObject, objectsIn } from '@shared/json';
import type { OpenAI } from 'openai';
import { call, send } from './call';
import { type AiClientConfig, AiError, endpoint, requireKey } from './config';

function requireSpeech({ settings }: AiClientConfig, what: string): void {
  const { transcription, label } = providerInfo(settings.provider);
  if (!transcription) throw new AiError(`${label} doesn't offer ${what}`);
}

/** Returns WAV bytes. */
export async function speak(config: AiClientConfig, text: string, voice: string): Promise<Uint8Array> {
  requireSpeech(config, 'AI voices. Use Windows voices, or OpenAI / an OpenAI-compatible server.');
  requireKey(config);
  const body: OpenAI.Audio.SpeechCreateParams = {
    model: config.settings.speechModel.trim() || defaultAiSettings.speechModel,
    voice: voice.trim() || 'alloy',
    input: text,
    response_format: 'wav',
  };
  const init = { method: 'POST', body: JSON.stringify(body) };
  return new Uint8Array(await send(config, `${endpoint(config)}/audio/speech`, init));
}

/** The service reads the audio format from the file's name. */
function audioName(mime: string): string {
  const formats = Object.entries({ wav: /wav/, ogg: /ogg/, mp3: /mpeg|mp3/, m4a: /mp4|m4a/ });
  return `speech.${formats.find(([, pattern]) => pattern.test(mime))?.[0] ?? 'webm'}`;
}

function sendAudio(
  config: AiClientConfig,
  audio: Uint8Array,
  mime: string,
  fields: Record<string, string>,
  signal?: AbortSignal,
): Promise<JsonObject> {
  const body = new FormData();
  body.append('file', new Blob([new Uint8Array(audio)], { type: mime }), audioName(mime));
  body.append('model', config.settings.transcriptionModel.trim() || defaultAiSettings.transcriptionModel);
  for (const [name, value] of Object.entries(fields)) if (value) body.append(name, value);
  return call(config, `${endpoint(config)}/audio/transcriptions`, { method: 'POST', body }, signal);
}

export async function transcribe(
  config: AiClientConfig,
  audio: Uint8Array,
  mime: string,
  language: string,
): Promise<string> {
  requireSpeech(config, 'speech to text');
  const { text } = await sendAudio(config, audio, mime, { language });
  return String(text ?? '').trim();
}

export async function transcribeSegments(
  config: AiClientConfig,
  audio: Uint8Array,
  mime: string,
  language: string,
  durationSeconds: number,
  signal?: AbortSignal,
): Promise<NarrationSegment[]> {
  requireSpeech(config, 'speech to text. Use OpenAI or an OpenAI-compatible server for narration.');
  requireKey(config);
  const fields = { response_format: 'verbose_json', 'timestamp_granularities[]': 'segment', language };
  return readSegments(await sendAudio(config, audio, mime, fields, signal), durationSeconds);
}

const tidy = (text: unknown) => (typeof text === 'string' ? text.replace(/\s+/g, ' ').trim() : '');

function readSegments(json: JsonObject, durationSeconds: number): NarrationSegment[] {
  const timed = objectsIn(json.segments);
  const whole = { start: 0, end: Math.max(0, durationSeconds), text: json.text };
  return (timed.length > 0 ? timed : [whole])
    .map(({ start, end, text }) => ({ start: Number(start), end: Number(end), text: tidy(text) }))
    .filter(({ start, end, text }) => text && Number.isFinite(start) && Number.isFinite(end));
}
