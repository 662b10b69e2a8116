import type { Locator, Page } from 'playwright-core';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { App } from './app';
import { Desktop } from './desktop';

let desktop: Desktop;
let page: Page;
let guideId: string;

beforeAll(async () => {
  desktop = await Desktop.start();
  page = await App.start(desktop).page();
});

beforeEach(openNewGuide);

/** Four screenshots of 1920 × 1080, with the first one open in the image editor. */
async function openNewGuide(): Promise<void> {
  guideId = await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(1920, 1080);
    const context = canvas.getContext('2d')!;
    context.fillStyle = '#ffffff';
    context.fillRect(0, 0, 1920, 1080);
    context.fillStyle = '#123456';
    context.fillRect(0, 900, 1920, 180);
    context.font = '40px sans-serif';
    context.fillText('Write to ada@example.com today', 600, 100);
    const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
    const { id } = await api.guides.create({ title: 'Guide' });
    await api.steps.addImages(id, Array(4).fill(bytes), null);
    location.hash = `/guide/${id}`;
    return id;
  });
  await page.locator(`[data-step-card] image[href*="${guideId}"]`).first().waitFor({ state: 'attached' });
  await page.getByRole('img', { name: 'Step 1 screenshot' }).dblclick();
  await picture().waitFor();
}

const editor = () => page.getByRole('dialog', { name: 'Image editor' });
const picture = () => page.getByRole('img', { name: 'Screenshot being edited' });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const told = (message: string) => page.getByText(message, { exact: true }).last().waitFor();
const steps = () => page.evaluate((id) => api.steps.list(id), guideId);
const first = async () => (await steps())[0]!;
const kinds = async () => (await steps()).map((step) => step.annotations.map(({ kind }) => kind).join(' '));

/** Between two points of the uncropped screenshot, with a key pressed on the way. */
async function drag(x1: number, y1: number, x2 = x1, y2 = y1, key?: string): Promise<void> {
  const box = (await picture().boundingBox())!;
  const zoom = box.width / 1920;
  await page.mouse.move(box.x + x1 * zoom, box.y + y1 * zoom);
  await page.mouse.down();
  if (key) {
    await page.mouse.move(box.x + ((x1 + x2) / 2) * zoom, box.y + ((y1 + y2) / 2) * zoom);
    await page.keyboard.press(key);
  }
  await page.mouse.move(box.x + x2 * zoom, box.y + y2 * zoom, { steps: 3 });
  await page.mouse.up();
}

async function closeAndUndo(): Promise<void> {
  await button('Done').click();
  await button('Undo Edit image (Ctrl+Z)').click();
  await told('Undid: Edit image');
}

test('marks are drawn, typed and copied to other steps, and one undo takes it all back', async () => {
  await page.keyboard.press('r');
  await drag(100, 200, 103, 230);
  await drag(100, 200, 400, 400);
  await page.keyboard.press('t');
  await drag(600, 300);
  await page.keyboard.type('Press here');
  await page.keyboard.press('Escape');
  await expect
    .poll(async () => (await first()).annotations)
    .toMatchObject([{ kind: 'rect' }, { text: 'Press here' }]);

  await page.keyboard.press('Control+a');
  await button('Copy to other steps…').click();
  await button('Copy').click();
  await told('Copied 2 annotations to 3 steps');
  await button('Copy').waitFor({ state: 'detached' });
  await page.keyboard.press('Delete');
  await expect.poll(kinds).toEqual(['', 'rect text', 'rect text', 'rect text']);
  await closeAndUndo();
  await expect.poll(kinds).toEqual(['', '', '', '']);
});

test('a text is saved while it is typed, and is still one step to undo', async () => {
  const texts = () =>
    expect.poll(async () => (await first()).annotations.map((mark) => 'text' in mark && mark.text));
  await page.keyboard.press('t');
  await drag(600, 300);
  await page.keyboard.type('Press');
  await texts().toEqual(['Press']);
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Delete');
  await texts().toEqual([]);
  await page.keyboard.type('Click');
  await texts().toEqual(['Click']);
  await page.keyboard.type(' here');
  await page.keyboard.press('Escape');
  await texts().toEqual(['Click here']);
  await page.keyboard.press('Control+z');
  await texts().toEqual([]);
});

test('a text keeps its lines when it is typed, and its frame around them', async () => {
  await page.keyboard.press('t');
  await drag(600, 300);
  await page.keyboard.type(
    'Write an e-mail to accounts/payable about Donaudampfschifffahrtsgesellschaftskapitän Ho',
  );
  const typed = await page.getByRole('textbox', { name: 'Annotation text' }).evaluate((box) => {
    const lines = new Map<number, string>();
    const letters = document.createTreeWalker(box, NodeFilter.SHOW_TEXT);
    for (let node = letters.nextNode(); node; node = letters.nextNode())
      for (const [at, letter] of [...node.textContent!].entries()) {
        const range = document.createRange();
        range.setStart(node, at);
        range.setEnd(node, at + 1);
        const top = Math.round(range.getBoundingClientRect().top);
        lines.set(top, (lines.get(top) ?? '') + letter);
      }
    return [...lines.values()].map((line) => line.trimEnd());
  });
  await page.keyboard.press('Escape');
  expect(typed).toEqual(await picture().locator('[data-kind=text] tspan').allTextContents());

  await page.getByRole('slider', { name: 'Size' }).fill('60');
  const bottom = async (element: Locator) => {
    const { y, height } = (await element.boundingBox())!;
    return y + height;
  };
  const lastLine = await bottom(picture().locator('[data-kind=text] tspan').last());
  expect(await bottom(editor().locator('[data-handle=s]'))).toBeGreaterThan(lastLine);
});

test('a text is typed in its own direction, and selected past the edge of its field', async () => {
  await page.keyboard.press('t');
  await drag(600, 300);
  await page.keyboard.insertText('שלום!');
  const field = page.getByRole('textbox', { name: 'Annotation text' });
  expect(await field.evaluate((box) => getComputedStyle(box).direction)).toBe('rtl');

  await field.fill('Press');
  const { x, y, width, height } = (await field.boundingBox())!;
  await page.mouse.move(x + 1, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width + 50, y + height / 2);
  await page.mouse.up();
  expect(await page.evaluate(() => String(getSelection()))).toBe('Press');
  await page.mouse.click(x + 1, y + height / 2);
  await page.keyboard.press('Delete');
  expect(await field.innerText()).toBe('ress');

  // The browser marks misspelt words only in text that is not taken apart as it is typed.
  await page.keyboard.press('End');
  await page.keyboard.type(' ');
  expect(await field.locator('span').allTextContents()).toEqual(['ress ']);
});

test('a crop is applied after its drag and turns with the picture', async () => {
  const before = await first();
  await page.keyboard.press('c');
  await drag(100, 200, 400, 600, 'Enter');
  await page.keyboard.press('Enter');
  await button('Rotate right').click();
  await expect.poll(async () => (await first()).crop).toEqual({ x: 480, y: 100, width: 400, height: 300 });
  await editor()
    .locator('[data-annotate-canvas] image[width="1080"][height="1920"]')
    .waitFor({ state: 'attached' });
  await closeAndUndo();
  await expect.poll(first).toMatchObject({ imagePath: before.imagePath, crop: null });
});

test('reusable steps are neither cropped with the others nor opened from another screenshot', async () => {
  await page.evaluate(async (id) => {
    const [, , third] = await api.steps.list(id);
    await api.shared.create(id, [third!.id], 'Set');
  }, guideId);
  await page.locator('[data-linked]').waitFor({ state: 'attached' });
  await page.keyboard.press('c');
  await drag(100, 200, 400, 600);
  await page.keyboard.press('Enter');
  await page.keyboard.press('c');
  await button('Apply crop to same-size steps…').click();
  await told('Apply this crop to 2 other steps with the same screenshot size?');
  await button('Apply').click();
  await told('Cropped 2 steps');
  expect((await steps()).map(({ crop }) => crop !== null)).toEqual([true, true, false, true]);
  await page.keyboard.press('v');

  await button('Edit step 3 screenshot').click();
  await told('This step is reusable. Edit it in its reusable steps; every guide that uses it updates.');
  await button('Edit step 2 screenshot').click();
  await editor().getByText('Step 2', { exact: true }).waitFor();
  await page.keyboard.press('PageDown');
  await editor().getByText('Step 4', { exact: true }).waitFor();
});

test('the double click that opens the editor selects no text of the page', async () => {
  await button('Done').click();
  // The words of a button follow the last step.
  const others = (await steps()).slice(1).map(({ id }) => id);
  await page.evaluate((ids) => api.steps.trash(ids), others);
  await expect.poll(() => page.locator('[data-step-card]').count()).toBe(1);
  await page.getByRole('img', { name: 'Step 1 screenshot' }).dblclick();
  await picture().waitFor();
  expect(await page.evaluate(() => String(getSelection()))).toBe('');
});

test('a turn is finished before its screenshot is left', async () => {
  const pictures = async () => (await steps()).map(({ imagePath }) => imagePath);
  const before = await pictures();
  await button('Rotate right').click();
  await page.keyboard.press('PageDown');
  await editor().getByText('Step 2', { exact: true }).waitFor();
  await button('Flip vertically').click();
  await button('Done').click();
  await button('Undo Edit image (Ctrl+Z)').waitFor();
  expect((await pictures()).map((path, at) => path === before[at])).toEqual([false, false, true, true]);
  await button('Undo Edit image (Ctrl+Z)').click();
  await expect.poll(pictures).toEqual(before);
});

test('a turn is finished before the window closes', async () => {
  const picture = async () => (await steps())[0]!.imagePath;
  const before = await picture();
  await desktop.toWindow('Dovra', 'windowactivate', '--sync');
  await button('Rotate right').click();
  await desktop.press('alt+F4');
  await page.getByText('This is still running.').waitFor();
  await expect.poll(picture).not.toBe(before);
});

test('words can be copied and hidden again after their blur was deleted', async () => {
  await button('Find and hide sensitive info').click();
  await told('Hid 1 sensitive item');
  await page.keyboard.press('g');
  await told('4 words found. Recognized words are outlined.');
  await drag(900, 88);
  await told('Copied “•••••••••••••••”');
  await button('Undo (Ctrl+Z)').click();
  await expect.poll(kinds).toEqual(['', '', '', '']);
  await drag(900, 88);
  await told('Copied “ada@example.com”');
  await page.keyboard.press('v');
  await page.getByRole('searchbox', { name: 'Text to hide' }).fill('ada@example.com');
  await page.keyboard.press('Enter');
  await told('Hid 1 match');
});

test('a placed picture can be pasted into another guide', async () => {
  const chooser = editor().locator('input[type=file]');
  await chooser.setInputFiles({ name: 'a.svg', mimeType: 'image/svg+xml', buffer: Buffer.from('<svg/>') });
  await told('Unsupported image. Use PNG, JPG, WebP or GIF.');
  await chooser.setInputFiles({
    name: 'a.png',
    mimeType: 'image/png',
    buffer: await button('Done').screenshot(),
  });
  await page.getByRole('heading', { name: 'Picture' }).waitFor();
  await page.keyboard.press('Control+c');

  await openNewGuide();
  await page.keyboard.press('Control+v');
  const address = await picture().locator('[data-kind=image] image').getAttribute('href');
  expect(address).toContain(guideId);
  expect(await page.evaluate(async (url) => (await fetch(url)).ok, address!)).toBe(true);
});

test('the second click of a double click on “Done” does not undo what was drawn', async () => {
  await page.keyboard.press('r');
  await drag(100, 200, 400, 400);
  await button('Done').hover();
  for (const clickCount of [1, 2]) {
    await page.mouse.down({ clickCount });
    await page.mouse.up({ clickCount });
    await button('Undo Edit image (Ctrl+Z)').waitFor();
  }
  // An undo would come first.
  await page.keyboard.press('Control+d');
  await expect.poll(kinds).toEqual(['rect', 'rect', '', '', '']);
});
