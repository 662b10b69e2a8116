import { readFileSync } from 'node:fs';
import type { Locator, Page } from 'playwright-core';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { eventually } from '../support/eventually';
import { App } from './app';
import { Desktop } from './desktop';
import { makeGuide, showGuide } from './guides';

let desktop: Desktop;
let app: App;
let page: Page;
let guideId: string;

beforeAll(async () => {
  desktop = await Desktop.start();
  app = App.start(desktop);
  page = await app.page();
});

beforeEach(async () => {
  guideId = await makeGuide(page, 'Guide', { title: 'First' }, { title: 'Second' }, { title: 'Third' });
  await open(guideId);
  await desktop.waitForFocus('Dovra');
});

const open = (id: string, query?: string) => showGuide(page, id, query);

const steps = (id = guideId) => page.evaluate((id) => api.steps.list(id), id);
const titles = async (id?: string) => (await steps(id)).map((step) => step.title);
const row = (name: string) => page.getByRole('treeitem', { name });
const focused = (name: string) =>
  eventually(async () =>
    expect(await row(name).evaluate((element) => element === document.activeElement)).toBe(true),
  );
const titleOf = (step: number) => page.getByRole('textbox', { name: `Step ${step} title` });
const undo = (label: string) => page.getByRole('button', { name: `Undo ${label} (Ctrl+Z)` });
const told = (message: string) => page.getByText(message, { exact: true }).waitFor();

test('undoing a move leaves what was typed since', async () => {
  await row('First').click();
  await desktop.press('alt+Down');
  await row('Step 2: First').waitFor();
  await titleOf(2).fill('Open settings');
  await undo('Move down').click();
  await told('Undid: Move down');
  await expect.poll(titles).toEqual(['Open settings', 'Second', 'Third']);
});

test('undoing a move leaves the steps that were captured since', async () => {
  await row('Third').click();
  await desktop.press('alt+Up');
  await row('Step 2: Third').waitFor();

  await page.getByRole('button', { name: 'Capture steps' }).click();
  await page.getByRole('button', { name: 'Start capturing' }).click();
  await expect.poll(() => page.evaluate(async () => (await api.capture.state()).status)).toBe('capturing');
  for (let step = 0; step < 3; step += 1) await page.evaluate(() => api.capture.captureNow());
  await page.evaluate(() => api.capture.finish());
  await expect.poll(steps).toHaveLength(6);

  await undo('Move up').click();
  await told('Undid: Move up');
  await expect.poll(async () => (await titles()).slice(0, 3)).toEqual(['First', 'Second', 'Third']);
  expect(await steps()).toHaveLength(6);
});

test('pictures dropped on the document become steps behind the one being worked on', async () => {
  await row('Second').click();
  await page.getByRole('region', { name: 'Guide document' }).evaluate(async (element) => {
    const canvas = new OffscreenCanvas(40, 30);
    canvas.getContext('2d');
    const picture = await canvas.convertToBlob();
    const dataTransfer = new DataTransfer();
    for (const type of ['image/png', 'application/pdf', 'image/png'])
      dataTransfer.items.add(new File([picture], 'file', { type }));
    for (const type of ['dragenter', 'dragover', 'drop'])
      element.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }));
  });
  await told('Added 2 steps');
  expect((await steps()).map((step) => step.title || step.imagePath?.slice(-4))).toEqual([
    'First',
    'Second',
    '.png',
    '.png',
    'Third',
  ]);
  await undo('Add images').click();
  await page.getByRole('button', { name: 'Nothing to undo' }).waitFor();
  await expect.poll(titles).toEqual(['First', 'Second', 'Third']);
});

test('an emptied description is stored, one that was only visited is not', async () => {
  const list = '<ul><li><p>One</p></li></ul>';
  const id = await makeGuide(
    page,
    'Texts',
    { title: 'A', description: list },
    { title: 'B', description: list },
  );
  await open(id);
  const [before] = await steps(id);
  await page.getByRole('textbox', { name: 'Step 1 description' }).click();
  await page.getByRole('textbox', { name: 'Step 2 description' }).click();
  await desktop.press('ctrl+a', 'BackSpace', 'BackSpace');
  // The click takes another way to the page, and could overtake the keys.
  await page
    .getByRole('textbox', { name: 'Step 2 description' })
    .locator('li')
    .waitFor({ state: 'detached' });
  await titleOf(1).click();
  await expect.poll(async () => (await steps(id))[1]?.description).toBe('');
  expect((await steps(id))[0]).toEqual(before);
});

test('a change of reusable steps reaches every guide that uses them', async () => {
  await row('First').click();
  await row('Second').click({ modifiers: ['Shift'] });
  await page.getByRole('article', { name: 'Step 1' }).getByRole('button', { name: 'Step actions' }).click();
  await page.getByRole('menuitem', { name: 'Make reusable…' }).click();
  await desktop.type('Start');
  await desktop.press('Return');
  await page.getByRole('region', { name: 'Reusable steps: Start' }).waitFor();

  const other = await makeGuide(page, 'Other', { title: 'Last' });
  await open(other);
  await page.getByRole('button', { name: 'Insert step here', exact: true }).click();
  await page.getByRole('menuitem', { name: 'Reusable steps…' }).click();
  await page.getByRole('button', { name: 'Insert Start' }).click();
  await row('Step 3: Last').waitFor();

  await page
    .getByRole('region', { name: 'Reusable steps: Start' })
    .getByRole('button', { name: 'Edit' })
    .click();
  await page.getByRole('note', { name: 'Reusable steps' }).getByText('Used in Guide, Other').waitFor();
  await titleOf(2).fill('Changed');
  await titleOf(2).press('Enter');
  await expect.poll(titles).toEqual(['First', 'Changed', 'Third']);
  await expect.poll(() => titles(other)).toEqual(['First', 'Changed', 'Last']);
});

test('the steps to import are those of the chosen guide, though an earlier choice answers later', async () => {
  const slow = await makeGuide(page, 'Slow', { title: 'Late' });
  const quick = await makeGuide(page, 'Quick', { title: 'Wanted' });
  await page.getByRole('button', { name: 'Insert step here', exact: true }).first().click();
  await page.getByRole('menuitem', { name: 'Steps from another guide…' }).click();
  const wanted = page.getByRole('checkbox', { name: 'Wanted' });
  await wanted.waitFor();
  const release = await page.evaluateHandle((slow) => {
    const { list } = api.steps;
    let answer = () => {};
    const late = new Promise<void>((resolve) => {
      answer = resolve;
    });
    api.steps.list = (id) => (id === slow ? late.then(() => []) : list(id));
    return () => {
      api.steps.list = list;
      answer();
    };
  }, slow);
  await page.getByLabel('Guide to import from').selectOption(slow);
  await page.getByLabel('Guide to import from').selectOption(quick);
  await wanted.waitFor();
  await release.evaluate((run) => run());
  await wanted.check();
  await page.getByRole('button', { name: 'Import 1 step' }).click();
  await expect.poll(titles).toContain('Wanted');
});

test('steps are nested, moved and deleted with keys and by dragging in the outline', async () => {
  await row('Second').click();
  await desktop.press('Tab');
  await row('Step 1.1: Second').waitFor();
  // Below a collapsed step, the row that was nested is out of sight.
  await row('First').getByRole('button', { name: 'Collapse substeps' }).click();
  await row('Third').click();
  await desktop.press('Tab');
  await row('Third').waitFor({ state: 'detached' });
  await focused('First');
  await desktop.press('shift+Tab');
  await row('Step 2: Third').waitFor();
  await row('First').getByRole('button', { name: 'Expand substeps' }).click();
  await row('Second').click();
  await desktop.press('Down', 'Delete');
  await told('Moved 1 step to deleted steps. Ctrl+Z to undo.');
  await page.getByRole('button', { name: 'Deleted steps (1)' }).waitFor();
  // The keys go on where the deleted row was.
  await focused('Second');
  await row('Second').dragTo(row('First'), { targetPosition: { x: 100, y: 2 } });
  await row('Step 1: Second').waitFor();
  await row('Step 2: First').waitFor();
  await desktop.screenshot('editor');
});

test('the outline nests with Tab after a look at the palette and after a deletion', async () => {
  await row('Second').click();
  await desktop.press('ctrl+k', 'Escape');
  await focused('Second');
  await desktop.press('Tab');
  await row('Step 1.1: Second').waitFor();
  await desktop.press('Delete');
  await row('Step 2: Third').waitFor();
  await focused('Third');
  await desktop.press('Tab');
  await row('Step 1.1: Third').waitFor();
});

test('what is typed at once names the new guide or step, and is never a command', async () => {
  const newGuide = async () => {
    await page.getByRole('button', { name: 'Guides', exact: true }).click();
    await page.getByRole('button', { name: 'New guide' }).first().click();
  };
  const title = page.getByRole('textbox', { name: 'Guide title' });
  await newGuide();
  await desktop.type('Expenses of May');
  await expect.poll(() => title.inputValue()).toBe('Expenses of May');
  await newGuide();
  await desktop.press('ctrl+k', 's', 'e', 't');
  await expect.poll(() => title.inputValue()).toBe('Untitled');
  await expect.poll(() => page.getByRole('dialog').getByRole('combobox').inputValue()).toBe('set');
  await desktop.press('Escape');
  for (const wait of [0, 0.02, 0.04, 0.06]) {
    await page.evaluate(() => location.assign('#/'));
    await page.getByRole('button', { name: 'New guide' }).first().focus();
    await desktop.xdotool('key', 'Return', 'sleep', String(wait), 'key', 'alt+Left');
    await page.waitForTimeout(1000);
    const focused = () => page.evaluateHandle(() => document.activeElement);
    const before = await focused();
    await desktop.press('Tab');
    await expect.poll(async () => (await focused()).evaluate((now, old) => now === old, before)).toBe(false);
  }
  await open(guideId);
  await row('First').click();
  await desktop.press('ctrl+k');
  await page.keyboard.type('Add empty step');
  await desktop.press('Return', 'o', 'BackSpace', 'n', 'Return', 'o');
  await expect.poll(steps).toHaveLength(4);
  await expect.poll(titles).toEqual(['First', 'n', 'Second', 'Third']);
  await page.getByRole('button', { name: 'Deleted steps (0)' }).waitFor();

  await row('First').click();
  await page.evaluate(async (id) => {
    await api.capture.start(id, { area: 'screen', region: null });
    await api.capture.finish();
  }, guideId);
  await page.keyboard.press('Backspace');
  await row('Third').click();
  await page.keyboard.press('Delete');
  const left = async () => (await titles()).filter((each) => /First|Second|Third/.test(each));
  await expect.poll(left).toEqual(['First', 'Second']);
});

test('Tab passes the outline by, and its keys act on the row with the focus', async () => {
  await titleOf(3).click();
  await page.getByRole('button', { name: 'Capture steps' }).focus();
  await desktop.press('Tab', 'Tab', 'shift+Tab', 'Delete');
  await expect.poll(titles).toEqual(['Second', 'Third']);
  await row('Step 2: Third').waitFor();
});

test.each(['Enter', 'Tab'])('%s in a title goes on behind the description', async (key) => {
  await open(await makeGuide(page, 'Texts', { title: 'Print', description: '<p>Press it.</p>' }));
  await titleOf(1).press(key);
  await page.keyboard.type(' Twice.');
  const description = page.getByRole('textbox', { name: 'Step 1 description' });
  await expect.poll(() => description.innerText()).toBe('Press it. Twice.');
});

test('the menu of a text field offers what edits text, and nothing that a browser does', async () => {
  const linked = await makeGuide(page, 'Links', {
    description: '<p><a href="https://a.example">Example</a></p>',
  });
  await open(linked);
  const link = page.getByRole('link', { name: 'Example' });
  await link.dblclick();
  await link.click({ button: 'right' });
  const shown = async () => {
    const screen = readFileSync(await desktop.screenshot('text-menu'));
    return page.evaluate(
      async ([id, bytes]) => {
        const [step] = await api.steps.addImages(id, [new Uint8Array(bytes)], null);
        return (await api.steps.ocrWords(step!.id)).map(({ text }) => text).join('\n');
      },
      [guideId, [...screen]] as const,
    );
  };
  await expect.poll(shown).toMatch(/Spell ?check/);
  expect(await shown()).not.toMatch(/open ?link|save ?link|search ?google|print/i);
  await desktop.press('Escape');
});

test('Escape closes the guide settings and keeps what was typed into them', async () => {
  await page.getByRole('button', { name: 'Guide settings' }).click();
  await page.getByRole('textbox', { name: 'Guide owner' }).click();
  await desktop.type('Maya Lind');
  await expect.poll(() => page.getByRole('textbox', { name: 'Guide owner' }).inputValue()).toBe('Maya Lind');
  await page.getByRole('textbox', { name: 'AI instructions for this guide' }).click();
  await desktop.type('For customers');
  await page.getByText('13 / 2,000').waitFor();
  await desktop.screenshot('guide-settings');
  await desktop.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  const saved = () =>
    page.evaluate(async (id) => {
      const { sop, aiInstructions } = (await api.guides.get(id))!.settings;
      return [sop.owner, aiInstructions];
    }, guideId);
  await expect.poll(saved).toEqual(['Maya Lind', 'For customers']);
});

test('undo in the AI instructions does not go letter by letter', async () => {
  await page.getByRole('button', { name: 'Guide settings' }).click();
  const field = page.getByRole('textbox', { name: 'AI instructions for this guide' });
  await field.pressSequentially('For customers');
  await field.press('Control+z');
  const left = await field.inputValue();
  await field.press('Escape');
  expect(left).toBe('');
});

test('a step far down a long guide is shown exactly at the top', async () => {
  const id = await page.evaluate(async () => {
    const guide = await api.guides.create({ title: 'Long' });
    const canvas = new OffscreenCanvas(1600, 1000);
    canvas.getContext('2d');
    const picture = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
    await api.steps.addImages(guide.id, Array(120).fill(picture), null);
    return guide.id;
  });
  const offset = (step: number) =>
    page
      .getByRole('article', { name: `Step ${step}`, exact: true })
      .evaluate(
        (card) => card.getBoundingClientRect().top - card.closest('section')!.getBoundingClientRect().top,
      );
  await open(id, `?step=${(await steps(id))[89]!.id}`);
  await page.waitForURL(/^[^?]*$/);
  await expect.poll(() => offset(90)).toBeCloseTo(24, -0.5);
  for (const step of [7, 60]) {
    await row(`Step ${step}:`).click();
    await page.getByRole('img', { name: `Step ${step} screenshot` }).waitFor();
    await expect.poll(() => offset(step)).toBeCloseTo(24, -0.5);
  }
  expect(await page.getByRole('article').count()).toBeLessThan(12);
});

test('a title typed just before the application is killed is not lost', async () => {
  await titleOf(1).fill('Open settings');
  await titleOf(1).press('Tab');
  // Calls are taken in order, so the core has heard of the title by then.
  await page.evaluate(() => api.settings.get());
  app.kill();
  await app.ended;

  app = App.start(desktop);
  page = await app.page();
  const drafts = page.getByRole('alert', { name: 'Unsaved edits' });
  await eventually(async () =>
    expect([(await titles())[0] === 'Open settings', await drafts.isVisible()]).toContain(true),
  );
});

test.each([
  ['Callout text', { textBlocks: [{ description: 'Last words' }] }],
  ['Choice 1 condition', { branches: [{ label: 'Last words' }] }],
])('what is being typed as the window is closed is stored: %s', async (name, stored) => {
  const id = await makeGuide(page, 'Closing', {
    settings: {
      textBlocks: [{ id: 'a', type: 'info', position: 'after-title', title: '', description: '' }],
      branches: [{ id: 'b', label: '', target: 'end' }],
    },
  });
  await page.evaluate(() => api.settings.update({ general: { closeToTray: false } }));
  await open(id);
  await page.getByRole('textbox', { name }).click();
  await page.keyboard.type('Last words');
  await desktop.press('alt+F4');
  await app.ended;

  app = App.start(desktop);
  page = await app.page();
  expect((await steps(id))[0]?.settings).toMatchObject(stored);
});

test('a step that the address names stands 24 px from the top, though the cards above it were not drawn', async () => {
  const id = await makeGuide(
    page,
    'Short steps',
    ...Array.from({ length: 15 }, (_, at) => ({ title: `Do ${at}` })),
  );
  await open(id, `?step=${(await steps(id))[7]!.id}`);
  const top = async (part: Locator) => (await part.boundingBox())!.y;
  const card = page.getByRole('article', { name: 'Step 8', exact: true });
  const view = page.getByRole('region', { name: 'Guide document' });
  await expect.poll(async () => (await top(card)) - (await top(view))).toBeCloseTo(24, 0);
});
