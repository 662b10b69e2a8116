import type { AiRequest } from '@shared/ai/types';
import { beforeEach, expect, test } from 'vitest';
import { realCore } from '../../../../test/support/realCore';
import { picture, type TestService } from '../../../main/service/testService';
import { translateGuide } from './translateGuide';

/** What the model makes of the texts it is sent. */
let answer: (texts: string) => string | Promise<string>;
let guideId: string;
let core: TestService;

const titles = async () => (await api.guides.list()).map(({ title }) => title).sort();
const translate = () =>
  translateGuide(guideId, 'Loud', { signal: new AbortController().signal, onProgress() {} });

beforeEach(async () => {
  core = realCore();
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

const BOUNDS = { x: 0, y: 0, width: 90, height: 20 };
const BLUR = { kind: 'blur', id: 'a', reason: 'manual', ...BOUNDS } as const;

async function replaceAndTurn(id: string): Promise<void> {
  await api.steps.replaceImage(id, picture());
  const edits = { annotations: [], click: null, capture: null, crop: null };
  await api.steps.turnImage(id, picture(1), edits, 'rotate-right');
}

async function hideOnSecond(id: string): Promise<void> {
  await api.steps.clearBlurs([id]);
  await api.steps.replaceImage(id, picture());
  await api.steps.setImageEdits(id, { annotations: [BLUR], crop: null });
  await api.steps.removeImage(id);
}

async function copyOthers(id: string): Promise<void> {
  const others = (await api.steps.list(guideId)).filter((step) => step.id !== id);
  guideId = (await api.guides.create({ title: 'Sign in' })).id;
  await api.steps.importSteps(
    others.map((step) => step.id),
    guideId,
    null,
  );
}

test.each<[string, (id: string) => unknown]>([
  ['hides', () => {}],
  ['hid before it was removed', (id) => api.steps.removeImage(id)],
  ['hid before it was replaced', (id) => api.steps.replaceImage(id, picture())],
  ['hid before another one was turned', replaceAndTurn],
  ['hid when it was the second one', hideOnSecond],
  ['of a deleted step hid', (id) => api.steps.trash([id])],
  ['of a step hides that was not copied', copyOthers],
])('a name that the picture %s is not sent, and stays in the translated titles', async (_, change) => {
  const capture = { element: { name: 'Keller, Anna', controlType: 'Hyperlink', bounds: BOUNDS } };
  const click = { title: 'Click "Keller, Anna"', imagePath: '1.png', annotations: [BLUR], capture };
  const { id } = await api.steps.create(guideId, click);
  await api.steps.create(guideId, { title: 'Click "Edit Keller, Anna"' });
  await change(id);
  answer = (texts) => {
    expect(texts).not.toContain('Keller');
    // So models escape brackets in their JSON.
    return texts
      .replaceAll('Click', 'Klicke auf')
      .replaceAll('[[', '\\\\[\\\\[')
      .replaceAll(']]', '\\\\]\\\\]');
  };
  const { copy } = await translate();
  expect((await api.steps.list(copy.id)).at(-1)!.title).toBe('Klicke auf "Edit Keller, Anna"');
});

test('what stood in sight on a removed picture is sent', async () => {
  const { screen } = core;
  screen.text = 'Save';
  const annotations = [{ ...BLUR, y: 300 }];
  const [step] = await api.steps.addImages(guideId, [picture()], null);
  await api.steps.update(step!.id, { title: 'Click "Save"' });
  await api.steps.setImageEdits(step!.id, { annotations, crop: null });
  await api.steps.removeImage(step!.id);
  answer = (texts) => {
    expect(texts).toContain('Click \\"Save\\"');
    return texts.replaceAll('Click', 'Klicke auf');
  };
  await translate();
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
