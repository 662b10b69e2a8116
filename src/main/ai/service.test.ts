import { Readable } from 'node:stream';
import { type AiPreferences, type AiRequest, defaultAiSettings } from '@shared/ai/types';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { AiProvider } from '../../../test/support/aiProvider';
import { eventually } from '../../../test/support/eventually';
import { Reply, StandInServer } from '../../../test/support/standInServer';
import { friendlyMessage } from '../errors';
import type { KeyStore } from './keys';
import { AiService } from './service';

const KEY = 'sk-test-0123456789';
const request: AiRequest = {
  id: 'a',
  feature: 'ai.steps',
  system: 'Rules',
  text: 'Question',
  maxTokens: 400,
};
const picture = { mime: 'image/jpeg', base64: btoa('picture') };

let provider: AiProvider;
beforeEach(async () => {
  provider = await new AiProvider().start();
});
afterEach(() => provider.close());

function service(settings: Partial<AiPreferences> = {}, key: string | null = KEY): AiService {
  const atRoot = settings.provider === 'anthropic' || settings.provider === 'ollama';
  const base = atRoot && { baseUrl: ` ${provider.origin}// ` };
  return new AiService({
    settings: () => ({ ...defaultAiSettings, ...provider.settings, ...base, ...settings }),
    keys: { get: () => key } as unknown as KeyStore,
  });
}

test.each([
  ['anthropic', { 'x-api-key': KEY, 'anthropic-version': '2023-06-01' }, { max_tokens: 400 }],
  ['openai', { authorization: `Bearer ${KEY}` }, { max_completion_tokens: 400 }],
  ['openrouter', { 'x-title': 'Dovra' }, { max_tokens: 400 }],
  ['ollama', {}, { stream: false }],
] as const)(
  '%s: a completion, the model list, and one more try after a cut answer',
  async (name, headers, body) => {
    const ai = service({ provider: name });
    provider.answer = ({ maxTokens }) => (maxTokens > 400 ? '<THINK>\nhm</think>\n\nDone.' : { cut: 'Do' });
    expect(await ai.complete({ ...request, images: [picture] })).toBe('Done.');
    expect(provider.asked[0]).toEqual({
      system: 'Rules',
      text: 'Question',
      images: [Buffer.from('picture')],
      maxTokens: 400,
    });
    expect(provider.requests[0]).toMatchObject({ headers, json: body });
    expect(await ai.models()).toEqual(['large', 'small']);

    provider.answer = () => ({ cut: 'Half a sen' });
    await expect(ai.complete(request)).rejects.toThrow('cut off');
    expect(await ai.test()).toBe('Half a sen');
    expect(provider.asked).toHaveLength(5);
  },
);

test.each([
  [new Reply(401, { error: `Bad key ${KEY}` }), 'OpenAI rejected the API key: Bad key ••••'],
  [
    new Reply(404, { error: { message: 'No such model' } }),
    'Model or endpoint not found (small): No such model',
  ],
  [new Reply(429, { message: 'Slow' }), 'OpenAI is rate limiting requests. Wait a moment and try again.'],
  [new Reply(400, 'malformed'), 'OpenAI returned an error (400): malformed'],
  [new Reply(200, '<html>'), 'The AI service sent an answer Dovra could not read'],
  [new Reply(200, { choices: [] }), 'The AI returned an empty answer'],
  [
    new Reply(200, Readable.from(Array(101).fill(Buffer.alloc(2 ** 20)))),
    'The AI service sent an answer that is too large',
  ],
  [new Reply(200, ' '.repeat(11 * 2 ** 20)), 'The AI service sent an answer that is too large'],
  ['cut' as const, /^Couldn't reach 127\.0\.0\.1:\d+\. Check your connection\.$/],
])('a failure is a sentence that the bridge leaves alone: %#', async (fault, sentence) => {
  provider.fault('POST *', fault);
  const error = await service({ provider: 'openai' })
    .complete(request)
    .catch((thrown) => thrown);
  expect(error.message).toMatch(sentence);
  expect(friendlyMessage(error)).toBeNull();
});

test.each([
  [{ provider: 'none' }, 'AI is off', 'AI is turned off'],
  [{ provider: 'openai' }, 'Add your API key', 'Add your API key'],
  [{ model: ' ' }, 'Choose a model', 'Choose a model'],
  [{ sendScreenshots: false }, null, 'Sending screenshots is turned off'],
  [{ baseUrl: 'localhost:1234' }, null, "isn't a web address"],
] as const)('nothing is sent with %o', async (settings, problem, sentence) => {
  const ai = service(settings, null);
  expect(ai.status()).toMatchObject({ problem, ready: !problem, hasKey: false });
  await expect(ai.complete({ ...request, images: [picture] })).rejects.toThrow(sentence);
  expect(provider.requests).toEqual([]);
});

test('the key follows a redirect within its origin only', async () => {
  const other = await new StandInServer().start();
  const ai = service({ provider: 'anthropic' });
  provider.fault('POST *', new Reply(307, '', { location: '/v1/messages' }));
  expect(await ai.complete(request)).toBe('ready');
  provider.fault('GET *', new Reply(301, '', { location: '/v1/models' }));
  expect(await ai.models()).toEqual(['large', 'small']);
  provider.fault('POST *', new Reply(307, '', { location: other.origin }));
  await expect(ai.complete(request)).rejects.toThrow('returned an error (307)');
  expect(other.requests).toEqual([]);
  await other.close();
});

test('a request ends when its id is cancelled or used again', async () => {
  const ai = service();
  provider.fault('POST *', 'hang', 2);
  const first = ai.complete(request);
  await eventually(() => expect(provider.requests).toHaveLength(1));
  const second = ai.complete(request);
  await expect(first).rejects.toThrow('Cancelled');
  ai.cancel('a');
  await expect(second).rejects.toThrow('Cancelled');
});

test('standing instructions follow the system prompt, the global ones first', async () => {
  await service({ instructions: ' Be brief ' }).complete({ ...request, guideInstructions: 'Say app' });
  expect(provider.asked[0]!.system).toMatch(
    /^Rules\n\nFollow .*\n<instructions>\nBe brief\n<\/instructions>\nFor this guide:\n<guide-instructions>\nSay app\n<\/guide-instructions>$/,
  );
});

test('speech goes both ways', async () => {
  const ai = service({ language: 'DE' });
  const audio = new Uint8Array([1, 2, 3]);
  const segments = [
    { start: 0, end: '2', text: ' Guten  Tag ' },
    { start: 2, end: 3, text: ' ' },
    { start: 'x', end: 4, text: 'a' },
  ];
  provider.fault('POST *', new Reply(200, { segments }));
  expect(await ai.transcribeSegments(audio, 'audio/wav', 5, 'a')).toEqual([
    { start: 0, end: 2, text: 'Guten Tag' },
  ]);
  const form = await provider.requests[0]!.form();
  expect([...form.keys()]).toEqual([
    'file',
    'model',
    'response_format',
    'timestamp_granularities[]',
    'language',
  ]);
  expect([(form.get('file') as File).name, form.get('language')]).toEqual(['speech.wav', 'de']);

  provider.transcript = { text: ' Hallo ' };
  expect(await ai.transcribeSegments(audio, 'audio/wav', 5, 'a')).toEqual([
    { start: 0, end: 5, text: 'Hallo' },
  ]);
  provider.speech = audio;
  expect(await ai.speak('Hallo', '')).toEqual(audio);
  expect(provider.requests.at(-1)!.json).toMatchObject({ voice: 'alloy', input: 'Hallo' });
  await expect(service({ provider: 'anthropic' }).speak('Hallo', '')).rejects.toThrow(
    "doesn't offer AI voices",
  );
});
