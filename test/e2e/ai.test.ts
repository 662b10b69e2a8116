import { execFileSync } from 'node:child_process';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import type { StepInput } from '../../src/shared/library';
import { AiProvider } from '../support/aiProvider';
import { App } from './app';
import { Desktop, whenFileEnds } from './desktop';
import { makeGuide, showGuide } from './guides';

let desktop: Desktop;
let app: App;
let page: Page;
let provider: AiProvider;
let guideId: string;

beforeAll(async () => {
  desktop = await Desktop.start();
  provider = await new AiProvider().start();
  whenFileEnds(() => provider.close());
  const tone = join(desktop.folder, 'tone.wav');
  execFileSync('sox', ['-n', '-r', '48000', '-b', '16', tone, 'synth', '5', 'sine', '440', 'vol', '0.5']);
  app = App.start(desktop, { env: { VANTORELLE_MICROPHONE_FILE: tone } });
  page = await app.page();
});

beforeEach(() => {
  provider.asked.length = 0;
});

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const see = (text: string) => page.getByText(text).first().waitFor();
const stored = () => page.evaluate((id) => api.steps.list(id), guideId);
const titles = async () => (await stored()).map(({ title }) => title);

async function open(...steps: StepInput[]): Promise<void> {
  guideId = await makeGuide(page, 'Guide', ...steps);
  await showGuide(page, guideId);
}

/** An answer that the test gives when it wants to. */
function later<T>() {
  let give: (value: T) => void = () => {};
  const promise = new Promise<T>((resolve) => {
    give = resolve;
  });
  return { promise, give };
}

async function tool(name: string): Promise<void> {
  await press('More AI tools');
  await page.getByRole('menuitem', { name }).click();
}

/** Adds a step whose screenshot shows an e-mail address. */
async function addScreenshot(): Promise<void> {
  const text = '<text x="40" y="60" font-size="28" font-family="DejaVu Sans">maria@example.com</text>';
  const svg = `<svg width="640" height="360"><rect width="640" height="360" fill="white"/>${text}</svg>`;
  const png = [...(await sharp(Buffer.from(svg)).png().toBuffer())];
  await page.evaluate(([id, png]) => api.steps.addImages(id, [new Uint8Array(png)], null), [
    guideId,
    png,
  ] as const);
  await page.getByRole('article', { name: 'Step 2', exact: true }).waitFor();
}

test('the provider is set up from the note in a dialog', async () => {
  await open({ title: 'First' });
  await press('Improve guide');
  await press('Open AI settings');
  await page.getByRole('radio', { name: 'OpenAI-compatible server' }).click();
  await page.getByRole('textbox', { name: 'Endpoint' }).pressSequentially(provider.settings.baseUrl);
  await page.getByRole('combobox', { name: 'Model' }).fill('small');
  await press('Test');
  await see('Connected. small replied “ready”.');
  await desktop.screenshot('ai-settings');
});

test('steps are written from screenshots without their secrets, reviewed, applied and undone', async () => {
  await open({ title: 'My own title', description: '<p>Mine</p>' });
  await addScreenshot();
  provider.answer = ({ text }) =>
    JSON.stringify(
      text.startsWith('Guide:')
        ? { title: 'Open the inbox.', description: 'A & B', alt: 'An inbox' }
        : { title: 'Read mail', intro: 'Intro\n- One' },
    );
  await tool('Write step titles and descriptions…');
  await page.getByRole('checkbox', { name: 'Hide sensitive information' }).check();
  await page.getByRole('checkbox', { name: 'Also write the guide title' }).check();
  await desktop.screenshot('ai-writer-options');
  await press('Write 2 steps');
  await see('1 suggestion ready.');
  await see('Kept: written by you');
  await desktop.screenshot('ai-writer-review');
  // Black letters would have left dark pixels.
  const { channels } = await sharp(provider.asked[0]!.images[0]).stats();
  expect(channels[0]!.min).toBeGreaterThan(60);

  await press('Apply 2 changes');
  await see('Updated 1 step and the title and introduction.');
  expect((await stored())[1]).toMatchObject({
    title: 'Open the inbox',
    description: '<p>A &amp; B</p>',
    settings: { altText: 'An inbox' },
  });
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.keyboard.press('Control+z');
  await expect.poll(titles).toEqual(['My own title', '']);
});

test('nothing is sent when the check for secrets fails', async () => {
  await open({ title: 'Click here' });
  await addScreenshot();
  rmSync(join(app.userData, 'data/guides', guideId), { recursive: true });
  await tool('Write step titles and descriptions…');
  await page.getByRole('checkbox', { name: 'Hide sensitive information' }).check();
  await press('Write 2 steps');
  await see('Nothing was sent.');
  expect(provider.asked).toEqual([]);
  await press('Cancel');
});

test('an alt text for a screenshot that was not sent is not taken', async () => {
  await open({ title: 'Click here' });
  await addScreenshot();
  const sendScreenshots = (send: boolean) =>
    page.evaluate((sendScreenshots) => api.settings.update({ ai: { sendScreenshots } }), send);
  await sendScreenshots(false);
  provider.answer = () => JSON.stringify({ title: 'Read mail', description: '', alt: 'An inbox' });
  await tool('Write step titles and descriptions…');
  await press('Write 2 steps');
  await press('Apply 2 changes');
  await expect.poll(titles).toEqual(['Read mail', 'Read mail']);
  expect((await stored()).map(({ settings }) => settings.altText)).toEqual(['', '']);
  expect(provider.asked.flatMap(({ images }) => images)).toEqual([]);
  await sendScreenshots(true);
});

test('Stop keeps what is done, and a step edited since is not overwritten', async () => {
  await open({ title: 'One' }, { title: 'Two' });
  provider.answer = ({ text }) => (text.includes('step 1.') ? '{"title": "Better"}' : new Promise(() => {}));
  await press('Improve guide');
  await press('Preview improvements');
  await see('Writing 1 of 2…');
  await page.getByRole('button', { name: 'Stop', exact: true }).dblclick();
  await page.evaluate((id) => api.steps.update(id, { title: 'Edited' }), (await stored())[0]!.id);
  await press('Apply 1 change');
  await see('A step changed after these suggestions were generated.');
  expect(await titles()).toEqual(['Edited', 'Two']);
  await page.keyboard.press('Escape');
});

test('a new introduction leaves the old one in the version history, and none leaves it in its place', async () => {
  await open({ title: 'Sign in' });
  const own = '<p>See <a href="https://a.example">this</a></p>';
  const introduction = () => page.evaluate(async (id) => (await api.guides.get(id))!.description, guideId);
  await page.evaluate(([id, description]) => api.guides.update(id, { description }), [guideId, own] as const);
  for (const [intro, kept] of [
    [undefined, own],
    ['New', '<p>New</p>'],
  ]) {
    provider.answer = () => JSON.stringify({ title: 'Better', intro });
    await tool('Write the introduction…');
    await press('Write');
    await press('Use this');
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    expect(await introduction()).toBe(kept);
  }
  await page.evaluate(async (id) => {
    const [version] = await api.versions.list(id);
    await api.versions.restore(version!.id);
  }, guideId);
  expect(await introduction()).toBe(own);
});

test('a translation is an unlinked copy, and none is left after Cancel', async () => {
  const callout = {
    id: 'c',
    type: 'info',
    position: 'after-title',
    title: '',
    description: 'a & b',
  } as const;
  await open({ title: 'Sign in', settings: { textBlocks: [callout] } });
  await page.evaluate(([id, step]) => api.shared.create(id, [step], 'Start'), [
    guideId,
    (await stored())[0]!.id,
  ] as const);
  const guides = () => page.evaluate(async () => (await api.guides.list()).length);
  const before = await guides();

  provider.answer = () => new Promise(() => {});
  await tool('Translate guide…');
  await page.getByRole('combobox', { name: 'Language' }).fill('Loud');
  await press('Translate');
  await expect.poll(() => provider.asked).toHaveLength(1);
  await press('Cancel');
  await page.getByRole('combobox', { name: 'Language' }).waitFor();
  await expect.poll(guides).toBe(before);

  provider.answer = ({ text }) => text.replace(/(?<="text":")[^"]+/g, (words) => words.toUpperCase());
  await press('Translate');
  await see('Created “GUIDE (Loud)”.');
  await press('Open translation');
  await page.getByRole('treeitem', { name: 'SIGN IN' }).waitFor();
  guideId = page.url().split('/').at(-1)!;
  expect(await stored()).toMatchObject([
    { settings: { sharedFrom: null, textBlocks: [{ description: 'A & B' }] } },
  ]);
});

test('a rewrite that ends leaves the focus where the person writes by now', async () => {
  await open({ title: 'Edit', description: '<p>wrod</p>' });
  const card = page.getByRole('article', { name: 'Step 1' });
  let finish = () => {};
  provider.answer = () =>
    new Promise((resolve) => {
      finish = () => resolve('<p>w&ouml;rd &amp; &lt;b&gt;</p>');
    });
  await card.locator('.ProseMirror').click();
  await press('AI writing tools');
  await page.getByRole('menuitem', { name: 'Fix spelling and grammar' }).click();
  await expect.poll(() => provider.asked).toHaveLength(1);
  await card.getByRole('textbox', { name: 'Step 1 title' }).focus();
  await page.keyboard.press('End');
  await page.keyboard.type(' the');
  finish();
  await expect.poll(async () => (await stored())[0]!.description).toBe('<p>wörd &amp; &lt;b&gt;</p>');
  await page.keyboard.type(' text');
  await expect.poll(async () => (await stored())[0]!.title).toBe('Edit the text');
  expect((await stored())[0]!.description).toBe('<p>wörd &amp; &lt;b&gt;</p>');
});

test('a rewrite gets the numbers that readers see, and the editor shows its own', async () => {
  await open({ title: 'Old way' }, { title: 'Print' });
  const [old, print] = await stored();
  await page.evaluate(
    async ([old, print]) => {
      await api.steps.update(old, { skipped: true });
      await api.steps.update(print, { description: `<p>Repeat <a href="step:${print}">step 2</a></p>` });
    },
    [old!.id, print!.id] as const,
  );
  const field = page.getByRole('article', { name: 'Step 2' }).locator('.ProseMirror');
  provider.answer = ({ text }) => text.replace('Repeat', 'Do again:');
  await field.getByText('Repeat').click();
  await press('AI writing tools');
  await page.getByRole('menuitem', { name: 'Simplify' }).click();
  await expect.poll(() => field.textContent()).toBe('Do again: step 2');
  expect(provider.asked[0]!.text).toContain('>step 1</a>');
});

test('a selection is rewritten in its paragraph, and dictation sends what the microphone heard', async () => {
  await open({ title: 'Edit', description: '<p>Keep this wrod</p>' });
  const description = async () => (await stored())[0]!.description;
  const field = page.getByRole('article', { name: 'Step 1' }).locator('.ProseMirror');
  provider.answer = () => '```html\n<p>word<script>x()</script></p>\n```';
  await field.getByText('Keep').click();
  // In one go: just after it gets the focus, the editor takes back a selection that it has not heard of yet.
  await field.getByText('Keep').evaluate(({ firstChild: text }) => {
    getSelection()!.setBaseAndExtent(text!, 'Keep this '.length, text!, 'Keep this wrod'.length);
    document.dispatchEvent(new Event('selectionchange'));
  });
  await press('AI writing tools');
  await see('Selected text');
  await desktop.screenshot('ai-tools');
  await page.getByRole('menuitem', { name: 'Fix spelling and grammar' }).click();
  await expect.poll(description).toBe('<p>Keep this word</p>');
  expect(provider.asked[0]!.text).toBe('wrod');

  provider.transcript = { text: '<b>' };
  await press('Dictate');
  await page.getByRole('button', { name: 'Stop dictation' }).waitFor();
  // The length of the recording.
  await page.waitForTimeout(1500);
  await press('Stop dictation');
  await expect.poll(description).toBe('<p>Keep this word &lt;b&gt; </p>');
  const file = (await provider.received('POST */transcriptions')[0]!.form()).get('file') as File;
  const input = Buffer.from(await file.arrayBuffer());
  const pitch = 'ffmpeg -v error -i - -ac 1 -f wav - | sox -V1 -t wav - -n sinc -2000 stat 2>&1';
  const hertz = Number(
    /frequency:\s+(\d+)/.exec(execFileSync('sh', ['-c', pitch], { input }).toString())?.[1],
  );
  expect(Math.abs(hertz - 440)).toBeLessThan(40);
});

test('an answer leaves what was typed while it was written', async () => {
  await open({ title: 'Edit', description: '<p>Never share a pen</p>' });
  const description = async () => (await stored())[0]!.description;
  const answer = later<string>();
  provider.answer = () => answer.promise;
  await page.getByRole('article', { name: 'Step 1' }).locator('.ProseMirror').click();
  await press('AI writing tools');
  await page.getByRole('menuitem', { name: 'Simplify' }).click();
  await expect.poll(() => provider.asked).toHaveLength(1);
  // Just after it gets the focus, the editor takes back a cursor that it has not heard of yet.
  await page.waitForTimeout(100);
  await page.keyboard.press('Control+Home');
  await page.keyboard.type('Note: ');
  answer.give('<p>Do not lend <a href="step:1">pens</a></p>');
  await see('Note: Do not lend');
  await page.keyboard.type('please ');
  await expect.poll(description).toBe('<p>Note: please Do not lend <a href="step:1">pens</a></p>');

  const transcript = later<{ text: string }>();
  provider.transcript = transcript.promise;
  const heard = provider.received('POST */transcriptions').length;
  await press('Dictate');
  await page.getByRole('button', { name: 'Stop dictation' }).waitFor();
  await page.waitForTimeout(500);
  await press('Stop dictation');
  await expect.poll(() => provider.received('POST */transcriptions')).toHaveLength(heard + 1);
  await page.keyboard.type('now, ');
  transcript.give({ text: 'do it' });
  await expect.poll(description).toMatch(/^<p>Note: please now, do it Do not lend /);
});

test('a rewrite keeps the blank or the line that was begun behind the text', async () => {
  const typed = ['One pen. ', 'One pen.\n', '- One\npen\n'];
  await open(...typed.map(() => ({ title: 'Edit' })));
  provider.answer = ({ text }) => text.toUpperCase().replace(/<.*?>/g, (tag) => tag.toLowerCase());
  for (const [at, text] of typed.entries()) {
    const card = page.getByRole('article', { name: `Step ${at + 1}` });
    await card.locator('.ProseMirror').click();
    await page.waitForTimeout(100);
    await page.keyboard.type(text);
    await card.getByRole('button', { name: 'AI writing tools' }).click();
    await page.getByRole('menuitem', { name: 'Simplify' }).click();
    await card.getByText('PEN').waitFor();
    await page.keyboard.type('Two');
  }
  const expected = [
    '<p>ONE PEN. Two</p>',
    '<p>ONE PEN.</p><p>Two</p>',
    '<ul><li><p>ONE</p></li><li><p>PEN</p></li><li><p>Two</p></li></ul>',
  ];
  await expect.poll(async () => (await stored()).map(({ description }) => description)).toEqual(expected);
});

test('an answer is left out when its text was changed or closed meanwhile', async () => {
  await open({ title: 'Edit', description: '<p>Never share</p>' });
  const field = page.getByRole('article', { name: 'Step 1' }).locator('.ProseMirror');
  for (const interrupt of [
    () => page.keyboard.press('Backspace'),
    async () => {
      await page.evaluate(() => location.assign('#/'));
      await field.waitFor({ state: 'detached' });
    },
  ]) {
    const answer = later<string>();
    provider.answer = () => answer.promise;
    provider.asked.length = 0;
    await field.click();
    await page.waitForTimeout(100);
    await page.keyboard.press('Control+End');
    await press('AI writing tools');
    await page.getByRole('menuitem', { name: 'Simplify' }).click();
    await expect.poll(() => provider.asked).toHaveLength(1);
    await interrupt();
    answer.give('<p>Keep it</p>');
    const refusal = page.getByText('The text was changed while the AI rewrote it');
    await refusal.waitFor();
    await refusal.waitFor({ state: 'detached' });
  }
  expect((await stored())[0]!.description).toBe('<p>Never shar</p>');
});
