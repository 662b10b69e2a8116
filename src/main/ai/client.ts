import { objectsIn } from '@shared/json';
import { call } from './call';
import { type AiClientConfig, AiError, endpoint, requireKey } from './config';
import { buildRequest, type Completion, DEFAULT_MAX_TOKENS, readAnswer, stoppedAtLimit } from './wire';

/** Reasoning models spend the limit on thinking before they answer. */
const THINKING_TOKENS = 4000;

/** An answer cut off at the token limit is asked for once more with room to spare, unless `partial` accepts it. */
export async function complete(
  config: AiClientConfig,
  request: Completion & { partial?: boolean },
  signal?: AbortSignal,
): Promise<string> {
  const { provider, model } = config.settings;
  if (provider === 'none') throw new AiError('AI is turned off. Choose a provider in Settings → AI.');
  if (!model.trim()) throw new AiError('Choose a model in Settings → AI.');
  requireKey(config);

  const limit = request.maxTokens ?? DEFAULT_MAX_TOKENS;
  for (const maxTokens of [limit, limit + THINKING_TOKENS]) {
    const { url, body } = buildRequest(config, { ...request, maxTokens });
    const json = await call(config, url, { method: 'POST', body: JSON.stringify(body) }, signal);
    const text = readAnswer(provider, json);
    if (stoppedAtLimit(provider, json) && !(request.partial && text)) continue;
    if (!text) throw new AiError('The AI returned an empty answer');
    return text;
  }
  throw new AiError('The AI answer was cut off at its length limit. Try a shorter text or another model.');
}

export async function listModels(config: AiClientConfig): Promise<string[]> {
  const { provider } = config.settings;
  const path =
    provider === 'ollama' ? '/api/tags' : provider === 'anthropic' ? '/v1/models?limit=100' : '/models';
  const json = await call(config, endpoint(config) + path, { method: 'GET' });
  const names =
    provider === 'ollama'
      ? objectsIn(json.models).map(({ name }) => name)
      : objectsIn(json.data).map(({ id }) => id);
  return names.filter((name) => typeof name === 'string').sort();
}
