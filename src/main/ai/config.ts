import { type AiPreferences, providerInfo } from '@shared/ai/types';
import { PlainError } from '../errors';
import type { sendRequest } from '../net/request';

/** The settings and the key as they are when a call begins. */
export interface AiClientConfig {
  settings: AiPreferences;
  key: string | null;
  http?: typeof sendRequest;
}

export class AiError extends PlainError {
  override name = 'AiError';
}

/** OpenRouter names the calling application by it. Dovra has no web site, so it is a reserved name. */
const WEB_SITE = 'https://dovra.example';

const trimSlash = (text: string) => text.replace(/\/+$/, '');

export function endpoint({ settings }: AiClientConfig): string {
  return trimSlash(settings.baseUrl.trim() || providerInfo(settings.provider).baseUrl);
}

/** A multipart body brings a content type of its own, which replaces this one. */
export function headers({ settings: { provider }, key }: AiClientConfig): Record<string, string> {
  const all: Record<string, string> = { 'content-type': 'application/json' };
  if (provider === 'anthropic') {
    if (key) all['x-api-key'] = key;
    all['anthropic-version'] = '2023-06-01';
  } else if (key) all.authorization = `Bearer ${key}`;
  return provider === 'openrouter' ? { ...all, 'HTTP-Referer': WEB_SITE, 'X-Title': 'Dovra' } : all;
}

export function requireKey({ settings, key }: AiClientConfig): void {
  if (providerInfo(settings.provider).needsKey && !key)
    throw new AiError('Add your API key in Settings → AI.');
}
