import type { AiRequest } from '@shared/ai/types';
import type { StepInput, StepPatch } from '@shared/library';
import { defaultSettings } from '@shared/settings';
import { beforeEach, expect, test, vi } from 'vitest';
import { realCore } from '../../../../../test/support/realCore';

vi.hoisted(() => vi.stubGlobal('api', { on: () => {} }));

import { useSettings } from '@/stores/settings';
import { generate, noReview, type Review } from './generate';
import { candidatesOf, defaultOptions, planRow } from './plan';

const complete = vi.fn<(request: AiRequest) => Promise<string>>();

beforeEach(() => {
  Object.assign(realCore().api, { ai: { complete } });
  complete.mockReset();
  const ai = { ...defaultSettings.ai, sendScreenshots: false };
  useSettings.setState({ settings: { ...defaultSettings, ai } });
});

async function improve(steps: number, more: (StepInput & StepPatch)[] = []): Promise<Review> {
  const { id } = await api.guides.create({ title: 'Orders' });
  const guide = await api.guides.update(id, { description: '<p>See <b>this</b></p>' });
  for (let made = 0; made < steps; made++)
    await api.steps.create(guide.id, { title: 'Open', description: '<p>It <b>opens</b></p>' });
  for (const { skipped = false, ...input } of more) {
    const step = await api.steps.create(guide.id, input);
    if (skipped) await api.steps.update(step.id, { skipped });
  }
  const candidates = candidatesOf(await api.steps.list(guide.id));
  const options = { ...defaultOptions('improve', []), introduction: true };
  let review = noReview;
  const update = (change: (now: Review) => Review) => {
    review = change(review);
  };
  const { signal } = new AbortController();
  await generate({ guide, candidates, chosen: candidates, options, signal, update });
  return review;
}

test('a text that the answer lacks stays as it is', async () => {
  complete.mockImplementation(async ({ feature }) => (feature === 'ai.steps' ? '{"title": "Start"}' : '{}'));
  const { rows, intro } = await improve(1);
  expect(rows).toMatchObject([{ state: 'done', title: 'Start', description: 'It opens' }]);
  expect(intro).toMatchObject({ title: 'Orders', intro: 'See this' });
});

test('the introduction is written from the steps that readers see, with their numbers', async () => {
  complete.mockResolvedValue('{}');
  await improve(0, [{ title: 'Old way', skipped: true }, { title: 'Sign in' }, { title: 'Order' }]);
  const { text } = complete.mock.calls.map(([request]) => request).at(-1)!;
  expect(text).toContain('Steps:\n1. Sign in\n2. Order');
});

test('what a picture hides is not sent, and a suggested title without the name is not offered', async () => {
  complete.mockImplementation(async ({ text }) => {
    const title = /^Current title: (.*)$|^1\. (.*)$/m.exec(text)!.slice(1).join('');
    return JSON.stringify({ title, description: 'It opens' });
  });
  const bounds = { x: 0, y: 0, width: 90, height: 20 };
  const blur = { kind: 'blur', id: 'a', reason: 'manual', ...bounds } as const;
  const capture = {
    window: 'Keller, Anna',
    url: 'https://clinic.example/record?name=Keller',
    element: { name: 'Keller, Anna', controlType: 'Hyperlink', bounds },
  };
  const click = { title: 'Click "Keller, Anna"', imagePath: '1.png', annotations: [blur], capture };
  const { rows, intro } = await improve(0, [click, { title: 'Print' }]);
  expect(complete).toHaveBeenCalledTimes(3);
  expect(JSON.stringify(complete.mock.calls)).not.toContain('Keller');
  expect(rows).toMatchObject([
    { title: 'Click "Keller, Anna"', description: 'It opens' },
    { title: 'Print' },
  ]);
  expect(intro).toMatchObject({ title: 'Orders' });
});

test('the run ends once the provider has refused two requests', async () => {
  const refusal = 'OpenAI is rate limiting requests. Wait a moment and try again.';
  complete.mockRejectedValue(new Error(refusal));
  complete.mockResolvedValueOnce('{"title": "Start"}');
  const { rows, intro, error, stage } = await improve(8);
  expect(complete.mock.calls.length).toBeLessThanOrEqual(4);
  expect(rows!.map(({ state }) => state)).toEqual(['done', ...Array(7).fill('error')]);
  expect({ intro, error, stage }).toEqual({ intro: null, error: refusal, stage: null });
});

test('a refusal now and then costs only its own step', async () => {
  let requests = 0;
  complete.mockImplementation(async () => {
    requests += 1;
    if (requests % 4 === 0) throw new Error('OpenAI is rate limiting requests. Wait a moment and try again.');
    return '{"title": "Start"}';
  });
  const { rows } = await improve(13);
  expect(rows!.filter(({ state }) => state === 'done')).toHaveLength(10);
});

test('own titles are kept, except those that the writer was opened for', async () => {
  const { id } = await api.guides.create({ title: 'Orders' });
  for (const title of ['Mine', 'Mine too', 'Click here']) await api.steps.create(id, { title });
  const candidates = candidatesOf(await api.steps.list(id));
  const options = defaultOptions('write', [], undefined, [candidates[0]!.step.id]);
  const wanted = candidates.map((each) => planRow(each, options, defaultSettings.capture.autoTitles));
  expect(wanted.map(({ wantTitle }) => wantTitle)).toEqual([true, false, true]);
});
