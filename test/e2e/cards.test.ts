import type { Locator, Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import type { StepInput } from '../../src/shared/library';
import { eventually } from '../support/eventually';
import { App } from './app';
import { Desktop } from './desktop';
import { makeGuide, showGuide } from './guides';

let desktop: Desktop;
let page: Page;
let guideId: string;

beforeAll(async () => {
  desktop = await Desktop.start();
  page = await App.start(desktop).page();
  await desktop.waitForFocus('Dovra');
});

/** Makes a guide of these steps and opens it. */
async function open(...steps: StepInput[]): Promise<void> {
  guideId = await makeGuide(page, 'Guide', ...steps);
  await showGuide(page, guideId);
}

/** Types with real keys, and waits for them: the test's clicks take another way to the page and could overtake them. */
async function typeInto(name: string, text: string): Promise<void> {
  await desktop.type(text);
  const field = page.getByRole('textbox', { name, exact: true });
  await expect.poll(() => field.inputValue()).toBe(text);
}

const card = (name: string) => page.getByRole('article', { name, exact: true });
/** Typed text is stored once the typing pauses. */
const stored = () => page.evaluate((id) => api.steps.list(id), guideId);
const choose = async (step: string, entry: string) => {
  await card(step).getByRole('button', { name: 'Step actions' }).click();
  await page.getByRole('menu').getByText(entry).click();
};

/** Drops a file of each type. Answers whether a target welcomed them. */
const dropOn = (target: Locator, ...types: string[]) =>
  target.evaluate(async (element, kinds) => {
    const canvas = new OffscreenCanvas(40, 30);
    canvas.getContext('2d');
    const picture = await canvas.convertToBlob();
    const dataTransfer = new DataTransfer();
    for (const type of kinds) dataTransfer.items.add(new File([picture], 'file', { type }));
    const events = ['dragenter', 'dragover', 'drop'].map(
      (type) => new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }),
    );
    for (const event of events) element.dispatchEvent(event);
    return events[0]!.defaultPrevented;
  }, types);

test.each(['Return', 'Tab'])(
  '%s goes on from the title to the description, and both are stored as they are typed',
  async (key) => {
    await open({}, { title: 'Second' });
    await page.getByRole('textbox', { name: 'Step 1 title' }).click();
    await desktop.type('Open settings');
    await desktop.press(key);
    await desktop.type('At the bottom');
    await card('Step 1').getByText('At the bottom').waitFor();
    const [toolbar, field] = await Promise.all(
      [page.getByRole('toolbar'), page.getByRole('textbox', { name: 'Step 1 description' })].map((part) =>
        part.boundingBox(),
      ),
    );
    expect(field!.y - toolbar!.y).toBeCloseTo(40, 0);
    await eventually(async () =>
      expect((await stored())[0]).toMatchObject({
        title: 'Open settings',
        description: '<p>At the bottom</p>',
      }),
    );
  },
);

test('undo in a title does not go letter by letter', async () => {
  await open({ title: 'Open' });
  const title = page.getByRole('textbox', { name: 'Step 1 title' });
  await title.click();
  await desktop.type(' the settings');
  await expect.poll(() => title.inputValue()).toBe('Open the settings');
  await title.press('Control+z');
  await expect.poll(() => title.inputValue()).toBe('Open');
});

test('undo in a text takes back what was typed there before the work on many steps below', async () => {
  await open(
    { title: 'Open', description: '<p>Now.</p>' },
    ...Array.from({ length: 39 }, () => ({ title: 'Go' })),
  );
  const field = (step: number, name: string) =>
    page.getByRole('textbox', { name: `Step ${step} ${name}`, exact: true });
  const typeBehind = async (step: number, name: string) => {
    await field(step, name).click();
    await page.keyboard.press('Control+End');
    await page.keyboard.type(' mine');
  };
  await typeBehind(1, 'title');
  await typeBehind(1, 'description');
  for (const step of [8, 16, 24, 32, 40]) {
    await page.getByRole('treeitem', { name: `Step ${step}:` }).click();
    await typeBehind(step, 'title');
  }

  await page.getByRole('treeitem', { name: 'Step 1:' }).click();
  await field(1, 'description').press('Control+z');
  await field(1, 'title').press('Control+z');
  await expect
    .poll(async () => (await stored())[0])
    .toMatchObject({ title: 'Open', description: '<p>Now.</p>' });
});

test.each([
  ['near', 2],
  ['far', 40],
])('whoever goes from a text to a %s step has the keyboard there', async (_, step) => {
  await open({}, ...Array.from({ length: 40 }, (_, at) => ({ title: `Go ${at + 2}` })));
  await page.getByRole('textbox', { name: 'Step 1 title' }).click();
  await typeInto('Step 1 title', 'Mine');
  await desktop.press('ctrl+k');
  await page.getByRole('combobox', { name: 'Type a command or search' }).waitFor();
  await desktop.type(`Go ${step}`);
  await page.getByRole('option', { name: `${step} Go ${step}`, exact: true, selected: true }).waitFor();
  await desktop.press('Return');
  await page.getByRole('treeitem', { name: `Step ${step}: Go ${step}`, selected: true }).waitFor();
  await desktop.press('Delete');
  await expect.poll(async () => (await stored()).map(({ title }) => title)).not.toContain(`Go ${step}`);
  expect((await stored())[0]!.title).toBe('Mine');
});

test('a selected card’s entries act on the whole selection, its status on its step alone', async () => {
  await open({ title: 'First' }, { title: 'Second' }, { title: 'Third' });
  const row = (title: string) => page.getByRole('treeitem').filter({ hasText: title });
  await row('First').click();
  await row('Second').click({ modifiers: ['Control'] });
  await card('Step 2').getByLabel('Status').selectOption('Done');
  await eventually(async () =>
    expect((await stored()).map((step) => step.status)).toEqual(['none', 'done', 'none']),
  );
  await choose('Step 2', 'Skip in export');
  await eventually(async () =>
    expect((await stored()).map((step) => step.skipped)).toEqual([true, true, false]),
  );
  await choose('Step 3', 'Delete');
  await eventually(async () => expect(await stored()).toHaveLength(2));
});

test('callouts are written, changed and moved in place', async () => {
  await open({ title: 'First' });
  await choose('Step 1', 'Add tip callout');
  const text = page.getByRole('textbox', { name: 'Callout text' });
  await eventually(async () =>
    expect(await text.evaluate((field) => field === document.activeElement)).toBe(true),
  );
  await typeInto('Callout text', 'Press <Enter>');
  await page.getByRole('textbox', { name: 'Callout title' }).click();
  await typeInto('Callout title', 'Faster');
  await page.getByLabel('Callout type').selectOption('Warning');
  await page.getByLabel('Callout position').selectOption('Before title');
  await eventually(async () =>
    expect((await stored())[0]?.settings.textBlocks).toMatchObject([
      { type: 'warning', position: 'before-title', title: 'Faster', description: 'Press <Enter>' },
    ]),
  );
  await page.getByLabel('Callout position').focus();
  for (const position of ['after-title', 'before-description']) {
    await desktop.press('Down');
    await eventually(async () =>
      expect(await page.getByLabel('Callout position').inputValue()).toBe(position),
    );
  }
  await page.getByRole('note', { name: 'Warning callout' }).getByLabel('Remove callout').click();
  await text.waitFor({ state: 'detached' });
});

test('choices lead to the other steps, and what is being typed survives a change beside it', async () => {
  await open({ title: 'First' }, { title: '' }, { title: 'Notes', settings: { contentBlock: true } });
  await choose('Step 1', 'Add a choice');
  await page.getByRole('textbox', { name: 'Choice 1 condition' }).waitFor();
  await choose('Step 1', 'Add a choice');
  const second = page.getByRole('textbox', { name: 'Choice 2 condition' });
  await second.waitFor();
  const target = page.getByLabel('Choice 1 target');
  expect(await target.locator('option').allTextContents()).toEqual([
    'Step 2: Untitled step',
    'Notes',
    'The end (done)',
  ]);
  await target.selectOption('Notes');
  await second.click();
  await typeInto('Choice 2 condition', 'it fails');
  await page.getByRole('button', { name: 'Remove choice 1' }).click();
  await eventually(async () =>
    expect((await stored())[0]?.settings.branches).toMatchObject([{ label: 'it fails', target: 'end' }]),
  );
});

test('the first picture dropped on a step becomes its picture; other files change nothing', async () => {
  await open({ title: 'First' });
  const drop = (...types: string[]) => dropOn(card('Step 1').getByText('No image.'), ...types);
  await drop('text/plain');
  await drop('text/plain', 'image/png', 'image/png');
  await page.getByRole('img', { name: 'Step 1 screenshot' }).waitFor();
  expect(await stored()).toHaveLength(1);

  await card('Step 1').hover();
  await page.getByRole('button', { name: 'Image actions' }).click();
  await page.getByRole('menuitem', { name: 'Alt text…' }).click();
  await typeInto('Alt text', 'An empty page');
  await page.getByRole('button', { name: 'Save' }).click();
  await eventually(async () => expect((await stored())[0]?.settings.altText).toBe('An empty page'));
  await desktop.screenshot('cards');
});

test('the alt text dialog leaves the focus alone when the step changes, and lets no drop through', async () => {
  await open({ title: 'First' });
  await dropOn(card('Step 1').getByText('No image.'), 'image/png');
  await page.getByRole('img', { name: 'Step 1 screenshot' }).hover();
  await page.getByRole('button', { name: 'Image actions' }).click();
  await page.getByRole('menuitem', { name: 'Alt text…' }).click();
  const cancel = page.getByRole('button', { name: 'Cancel' });
  await cancel.focus();
  const [step] = await stored();
  await page.evaluate((id) => api.steps.update(id, { skipped: true }), step!.id);
  await card('Step 1').getByText('Skipped').waitFor();
  expect(await cancel.evaluate((button) => button === document.activeElement)).toBe(true);

  expect(await dropOn(page.locator('.dialog-backdrop'), 'image/png')).toBe(false);
  await cancel.click();
  expect(await stored()).toMatchObject([{ imagePath: step!.imagePath }]);
});

test('a linked step is only read, and leads to other steps, until it is unlinked', async () => {
  await open({ title: 'First' }, { title: 'Second' });
  await page.evaluate(async (id) => {
    const [first, second] = await api.steps.list(id);
    await api.steps.update(first!.id, { description: `<a href="step:${second!.id}">Go on</a>` });
    await api.shared.create(id, [first!.id, second!.id], 'Start');
  }, guideId);
  const band = page.getByRole('region', { name: 'Reusable steps: Start' });
  await band.waitFor();
  await card('Step 1').getByRole('link', { name: 'Go on' }).click();
  await page.getByRole('treeitem', { name: 'Second', selected: true }).waitFor();
  const title = page.getByRole('textbox', { name: 'Step 1 title' });
  expect(await title.isEditable()).toBe(false);
  await band.getByRole('button', { name: 'Unlink' }).click();
  await band.waitFor({ state: 'detached' });
  expect(await title.isEditable()).toBe(true);
});
