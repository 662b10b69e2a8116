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
  const core = realCore();
  const complete = ({ text }: AiRequest) => answer(text);
  Object.assign(core.api, { ai: { complete } });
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
  const { copy, missing } = await translate();
  expect(missing).toBe(0);
  expect(await titles()).toEqual(['SIGN IN (Loud)', 'Sign in']);
  const [first, second] = await api.steps.list(copy.id);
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

test('a translation names linked steps by their present numbers', async () => {
  const [first, second] = await api.steps.list(guideId);
  const see = (number: number) => `<p>See <a href="step:${first!.id}">step ${number}</a></p>`;
  await api.steps.update(second!.id, { description: see(5) });
  answer = (texts) => texts.replaceAll('See', 'Siehe').replaceAll('step 1', 'Schritt 1');
  const { copy } = await translate();
  const [, translated] = await api.steps.list(copy.id);
  expect(translated!.description).toMatch(/Siehe .*Schritt 1</);
});

test('links keep their steps, titles get no markup, and steps that were left out are counted', async () => {
  const [first, second] = await api.steps.list(guideId);
  const see = (id: string) => `<p>See <a href="step:${id}">step 1</a></p>`;
  await api.steps.update(second!.id, { description: see(first!.id) });
  await api.guides.update(guideId, { description: '<p>Start here</p>' });
  answer = () =>
    JSON.stringify([
      { id: `${first!.id}:title`, text: ' ' },
      { id: `${second!.id}:title`, text: 'Press &quot;A &amp; B&quot;' },
      { id: `${second!.id}:desc`, text: see(first!.id).replace('See', 'Siehe') },
    ]);
  const { copy, ...count } = await translate();
  expect(count).toEqual({ missing: 1, steps: 2, lacksIntroduction: true });
  const copies = await api.steps.list(copy.id);
  expect(copies.map(({ title }) => title)).toEqual(['Open', 'Press "A & B"']);
  expect(copies[1]!.description).toBe(see(copies[0]!.id).replace('See', 'Siehe'));
});

test('a callout of two lines keeps them, however a model breaks lines', async () => {
  const [first] = await api.steps.list(guideId);
  const callout = { id: 'c', kind: 'note', title: '', description: 'Save\nClose' } as never;
  await api.steps.update(first!.id, { settings: { textBlocks: [callout] } });
  answer = () => JSON.stringify([{ id: `${first!.id}:block:c:desc`, text: 'Sichern<br>Schließen' }]);
  const { copy } = await translate();
  const [translated] = await api.steps.list(copy.id);
  expect(translated!.settings.textBlocks[0]!.description).toBe('Sichern\nSchließen');
});
