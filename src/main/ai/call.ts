import { KEY_REJECTED, RATE_LIMITED } from '@shared/ai/refusals';
import { providerInfo } from '@shared/ai/types';
import { type JsonObject, objectOrNull } from '@shared/json';
import { type HttpRequest, sendRequest } from '../net/request';
import { type AiClientConfig, AiError, headers } from './config';

type Init = Pick<HttpRequest, 'method' | 'body'>;

const MAX_REDIRECTS = 5;
/** Ten minutes of speech as a WAV file. */
const MAX_ANSWER = 100 * 2 ** 20;
/** Parsing blocks the core, and takes many times the memory of the text. */
const MAX_JSON = 10 * 2 ** 20;
const TOO_LARGE = 'The AI service sent an answer that is too large';

/** The body of a successful answer. There is no time limit: a local model may think for long. */
export async function send(
  config: AiClientConfig,
  address: string,
  init: Init,
  signal?: AbortSignal,
): Promise<Buffer> {
  const url = URL.canParse(address) ? new URL(address) : null;
  if (!url || !/^https?:$/.test(url.protocol))
    throw new AiError("The endpoint isn't a web address. Check it in Settings → AI.");
  const request = { ...init, headers: headers(config), signal };
  const { ok, status, body } = await exchange(config, url, request).catch((error) => {
    if (signal?.aborted) throw new AiError('Cancelled');
    if (error instanceof AiError) throw error;
    const hint = config.settings.provider === 'ollama' ? ' and that Ollama is running' : '';
    throw new AiError(`Couldn't reach ${url.host}. Check your connection${hint}.`);
  });
  if (!ok) throw new AiError(httpMessage(status, body.toString('utf8', 0, MAX_JSON), config));
  return body;
}

/** A redirect is followed only within the origin: the key goes to no other. */
async function exchange(
  config: AiClientConfig,
  url: URL,
  request: HttpRequest,
  redirects = 0,
): Promise<{ ok: boolean; status: number; body: Buffer }> {
  const { ok, status, headers, body } = await (config.http ?? sendRequest)(url, request);
  const answer = { ok, status, body: await wholeAnswer(body) };
  // Only 307 and 308 ask for the body again.
  const moved = request.body ? [307, 308] : [301, 302, 303, 307, 308];
  const next = moved.includes(status) && headers.location ? new URL(headers.location, url) : null;
  if (next?.origin !== url.origin || redirects === MAX_REDIRECTS) return answer;
  return exchange(config, next, request, redirects + 1);
}

/** Leaving the loop early closes the connection. */
async function wholeAnswer(body: AsyncIterable<Buffer>): Promise<Buffer> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of body) {
    size += piece.length;
    if (size > MAX_ANSWER) throw new AiError(TOO_LARGE);
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

export async function call(
  config: AiClientConfig,
  url: string,
  init: Init,
  signal?: AbortSignal,
): Promise<JsonObject> {
  const body = await send(config, url, init, signal);
  if (body.length > MAX_JSON) throw new AiError(TOO_LARGE);
  try {
    return objectOrNull(JSON.parse(new TextDecoder().decode(body))) ?? {};
  } catch {
    throw new AiError('The AI service sent an answer Dovra could not read');
  }
}

function detailOf(body: string): string {
  try {
    const { error, message } = objectOrNull(JSON.parse(body)) ?? {};
    return [error, objectOrNull(error)?.message, message].find((each) => typeof each === 'string') ?? '';
  } catch {
    return body.slice(0, 200);
  }
}

function httpMessage(status: number, body: string, { settings, key }: AiClientConfig): string {
  const { label } = providerInfo(settings.provider);
  // Some servers quote the key that they refuse, and this sentence is shown and logged.
  const detail = detailOf(key && key.length >= 8 ? body.replaceAll(key, '••••') : body);
  const tail = detail && `: ${detail}`;
  if (status === 401 || status === 403) return `${label} ${KEY_REJECTED}${tail}`;
  if (status === 404) return `Model or endpoint not found${settings.model && ` (${settings.model})`}${tail}`;
  if (status === 429) return `${label} ${RATE_LIMITED}. Wait a moment and try again.`;
  if (status === 413) return 'The request was too large (try smaller screenshots).';
  return `${label} returned an error (${status})${tail}`;
}
