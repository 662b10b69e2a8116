import type { AiRequest } from '@shared/ai/types';
import { beforeEach, expect, test } from 'vitest';
import { realCore } from '../../../../test/support/realCore';
import { translateGuide } from './translateGuide';

/** What the model makes of the texts it is sent. */
let answer: (texts: string) => string | Promise<string>;
let guideId: string;

const titles = async () => (await api.guides.list()).map(({ title }) => title).sort();
const translate = () =>
  translateGuide(guideId, 'Loud', { signal: new AbortController().signal, onProgress() {} });

beforeEach(async () => {
  const { api: core } = realCore();
  const complete = ({ text }: AiRequest) => answer(text);
  Object.assign(core, { ai: { complete } });
  guideId = (await api.guides.create({ title: 'Sign in' })).id;
  const step = await api.steps.create(guideId, { title: 'Open' });
  await api.steps.create(guideId, {
    title: 'Again',
    settings: { branches: [{ id: 'b', label: 'More', target: step.id }] },
  });
  await api.shared.create(guideId, [step.id], 'Set');
});

test('a translation comes into the library when it is complete', async () => {
  answer = async (texts) => {
    expect(await titles()).toEqual(['Sign in']);
    return texts.replace(/(?<="text":")[^"]+/g, (words) => words.toUpperCase());
  };
  const { id } = await translate();
  expect(await titles()).toEqual(['SIGN IN (Loud)', 'Sign in']);
  const [first, second] = await api.steps.list(id);
  expect([first, second]).toMatchObject([
    { title: 'OPEN', settings: { sharedFrom: null } },
    { title: 'AGAIN', settings: { branches: [{ target: first!.id }] } },
  ]);
});

test.each([
  ['has nothing', () => '[]'],
  ['repeats the texts', (texts: string) => texts],
])('no copy is made when the answer %s', async (_, given) => {
  answer = given;
  await expect(translate()).rejects.toThrow('no translation');
  expect(await titles()).toEqual(['Sign in']);
});
