// The three wire formats of a completion: Anthropic Messages, Ollama chat and OpenAI chat completions.
import type { Anthropic } from '@anthropic-ai/sdk';
import type { AiProvider, AiRequest } from '@shared/ai/types';
import { type JsonObject, objectOrNull, objectsIn } from '@shared/json';
import type { ChatRequest } from 'ollama';
import type { OpenAI } from 'openai';
import { type AiClientConfig, endpoint } from './config';

export type Completion = Pick<AiRequest, 'system' | 'text' | 'images' | 'maxTokens'>;

export const DEFAULT_MAX_TOKENS = 1024;

export function buildRequest(config: AiClientConfig, request: Completion): { url: string; body: object } {
  const { provider, model } = config.settings;
  const { system, text, images = [], maxTokens = DEFAULT_MAX_TOKENS } = request;
  const base = endpoint(config);

  if (provider === 'anthropic') {
    const pictures = images.map(
      ({ mime, base64 }): Anthropic.ImageBlockParam => ({
        type: 'image',
        source: {
          type: 'base64',
          media_type: mime as Anthropic.Base64ImageSource['media_type'],
          data: base64,
        },
      }),
    );
    const body: Anthropic.MessageCreateParamsNonStreaming = {
      model,
      max_tokens: maxTokens,
      system,
      messages: [{ role: 'user', content: [...pictures, { type: 'text', text }] }],
    };
    return { url: `${base}/v1/messages`, body };
  }

  if (provider === 'ollama') {
    const pictures = images.length > 0 && { images: images.map(({ base64 }) => base64) };
    const body: ChatRequest = {
      model,
      stream: false,
      options: { num_predict: maxTokens },
      messages: [
        { role: 'system', content: system },
        { role: 'user', content: text, ...pictures },
      ],
    };
    return { url: `${base}/api/chat`, body };
  }

  const pictures = images.map(
    ({ mime, base64 }): OpenAI.ChatCompletionContentPartImage => ({
      type: 'image_url',
      image_url: { url: `data:${mime};base64,${base64}` },
    }),
  );
  const body: OpenAI.ChatCompletionCreateParamsNonStreaming = {
    model,
    ...(provider === 'openai' ? { max_completion_tokens: maxTokens } : { max_tokens: maxTokens }),
    messages: [
      { role: 'system', content: system },
      { role: 'user', content: pictures.length > 0 ? [{ type: 'text', text }, ...pictures] : text },
    ],
  };
  return { url: `${base}/chat/completions`, body };
}

const joined = (parts: JsonObject[]) => parts.map(({ text }) => text ?? '').join('');

function contentOf(provider: AiProvider, json: JsonObject): string {
  if (provider === 'anthropic') return joined(objectsIn(json.content).filter(({ type }) => type === 'text'));
  const content = objectOrNull((provider === 'ollama' ? json : objectsIn(json.choices)[0])?.message)?.content;
  return Array.isArray(content) ? joined(objectsIn(content)) : String(content ?? '');
}

/** The answer's text, without the model's thinking. */
export function readAnswer(provider: AiProvider, json: JsonObject): string {
  return contentOf(provider, json)
    .replace(/<think>.*?<\/think>/gis, '')
    .trim();
}

export function stoppedAtLimit(provider: AiProvider, json: JsonObject): boolean {
  if (provider === 'anthropic') return json.stop_reason === 'max_tokens';
  return (provider === 'ollama' ? json.done_reason : objectsIn(json.choices)[0]?.finish_reason) === 'length';
}
