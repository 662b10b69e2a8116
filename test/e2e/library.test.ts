import type { Locator, Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { eventually } from '../support/eventually';
import { App } from './app';
import { Desktop } from './desktop';

let desktop: Desktop;
let page: Page;

beforeAll(async () => {
  desktop = await Desktop.start();
  page = await App.start(desktop).page();
});

/** The middle of an element on the screen. */
async function place(element: Locator): Promise<[string, string]> {
  const box = await element.boundingBox();
  if (!box) throw new Error('Nothing to point at');
  const page = await element.evaluate(() => ({
    x: screenX + (outerWidth - innerWidth) / 2,
    y: screenY + outerHeight - innerHeight,
  }));
  return [page.x + box.x + box.width / 2, page.y + box.y + box.height / 2].map((at) =>
    String(Math.round(at)),
  ) as [string, string];
}

async function drag(from: Locator, to: Locator): Promise<void> {
  const [start, end] = [await place(from), await place(to)];
  // A drag begins with a move of the pressed mouse.
  await desktop.xdotool('mousemove', ...start, 'mousedown', '1', 'mousemove_relative', '--', '-8', '4');
  await desktop.xdotool('mousemove', ...end);
  await eventually(async () => {
    // Moves from before the drag had begun are lost.
    await desktop.xdotool('mousemove_relative', '1', '0', 'mousemove_relative', '--', '-1', '0');
    expect(await to.getAttribute('data-drop')).not.toBeNull();
  });
  await desktop.drop();
}

test('an empty library offers a finished sample guide', async () => {
  await page.getByRole('heading', { name: 'Welcome to Dovra' }).waitFor();
  await page.getByRole('button', { name: 'Explore a sample guide' }).click();
  await page.waitForURL(/#\/guide\//);

  const sample = await page.evaluate(async () => {
    const [guide] = await api.guides.list();
    const steps = await api.steps.list(guide!.id);
    const pictures = await Promise.all(
      steps.map(async ({ imagePath }) => {
        const image = new Image();
        image.src = `vl-img://${guide!.id}/${imagePath}`;
        await image.decode();
        return [image.naturalWidth, image.naturalHeight];
      }),
    );
    const marks = steps.map(({ annotations }) => annotations.map(({ kind }) => kind));
    const { title, tags } = guide!;
    return { title, tags, steps: steps.map((step) => step.title), marks, pictures };
  });
  expect(sample).toEqual({
    title: 'Invite a teammate (sample)',
    tags: ['sample'],
    steps: ['Click "Invite people"', 'Enter their email and click "Send invite"', 'Click "Done"'],
    marks: [['click-marker'], ['click-marker', 'blur'], ['click-marker']],
    pictures: Array(3).fill([1280, 760]),
  });
});

test('dragging a ticked guide moves all ticked ones, any other moves alone', async () => {
  await page.evaluate(async () => {
    for (const title of ['Laptops', 'Printers', 'Phones']) await api.guides.create({ title });
    await api.folders.create({ title: 'Hardware', parentId: null });
  });
  const guides = () =>
    page.evaluate(async () => {
      const [folder] = await api.folders.list();
      return (await api.guides.list({ folderId: folder!.id, sortBy: 'title', sortDir: 'asc' })).map(
        ({ title }) => title,
      );
    });
  const folder = page.getByRole('treeitem', { name: 'Hardware' });
  await page.getByRole('button', { name: 'All guides' }).click();
  for (const title of ['Laptops', 'Printers']) await page.getByLabel(`Select ${title}`).check();

  await drag(page.getByRole('button', { name: 'Phones' }), folder);
  await eventually(async () => expect(await guides()).toEqual(['Phones']));
  await drag(page.getByRole('button', { name: 'Printers' }), folder);
  await eventually(async () => expect(await guides()).toEqual(['Laptops', 'Phones', 'Printers']));
  await desktop.screenshot('library');
});

test('Enter in the filter box searches inside the guides and leaves the list unfiltered', async () => {
  // In one go: a pause before the key would filter the list.
  await page.getByLabel('Search guides').evaluate(async (field) => {
    field.focus();
    document.execCommand('insertText', false, 'invite');
    await Promise.resolve();
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  });
  await page.waitForURL(/#\/search\?q=invite$/);
  await page.getByRole('region', { name: 'Steps in Invite a teammate (sample)' }).waitFor();
  await desktop.screenshot('search');

  await page.getByRole('button', { name: 'All guides' }).click();
  expect(await page.getByLabel('Search guides').inputValue()).toBe('');
  await expect
    .poll(() => page.getByRole('heading', { level: 1 }).locator('..').innerText())
    .toContain('4 guides');
});

test('a double click on a button does what one click does', async () => {
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const titles = () => page.evaluate(async () => (await api.guides.list()).map(({ title }) => title).sort());
  const before = await titles();
  await button('New guide').dblclick();
  await page.waitForURL(/#\/guide\//);
  const [made, ...more] = (await titles()).filter((title) => !before.includes(title));
  expect([made, more]).toEqual(['Untitled', []]);

  await page.evaluate(() => location.assign('#/settings?tab=placeholders'));
  for (const _ of [1, 2]) await button('Add placeholder').click();
  await button('Remove placeholder').first().dblclick();
  expect(await button('Remove placeholder').count()).toBe(1);

  await page.getByRole('button', { name: 'All guides' }).click();
  await page.getByText('New folder').dblclick();
  await page.getByLabel('Folder name').fill('Software');
  await button('Create').dblclick();
  await page.getByRole('treeitem', { name: 'Software' }).waitFor();

  const row = page.getByRole('row').filter({ hasText: 'Untitled' });
  await row.getByRole('button', { name: 'Guide actions' }).click();
  await page.getByRole('menuitem', { name: 'Delete' }).dblclick();
  await button('Delete').dblclick();
  await row.waitFor({ state: 'detached' });
  expect([await titles(), page.url()]).toEqual([before, expect.stringMatching(/#\/$/)]);
});

test('whoever comes back from a guide finds the list as it was left', async () => {
  await page.evaluate(async () => {
    for (let number = 1; number <= 40; number++) await api.guides.create({ title: `Desk ${number}` });
  });
  const list = page.locator('.guide-list');
  await page.getByRole('button', { name: 'Desk 40' }).waitFor();
  await list.evaluate((element) => element.scrollTo({ top: 900 }));
  await page.getByRole('button', { name: 'Desk 15' }).click();
  await page.getByRole('region', { name: 'Guide document' }).waitFor();
  await desktop.press('alt+Left');
  await page.getByRole('button', { name: 'Desk 15' }).waitFor();
  expect(await list.evaluate(({ scrollTop }) => scrollTop)).toBe(900);
});

test('the open menu of a guide stays in its place when others change', async () => {
  await page.getByRole('button', { name: 'All guides' }).click();
  const row = page.getByRole('row').filter({ hasText: 'Desk 38' });
  await row.getByRole('button', { name: 'Guide actions' }).click();
  const entry = page.getByRole('menuitem', { name: 'Rename' });
  const before = await entry.boundingBox();
  await page.evaluate(async () => {
    const guides = await api.guides.list({ search: 'Desk 1' });
    for (const { id } of guides) await api.guides.update(id, { title: 'Changed' });
  });
  // Long enough for the list to be read again.
  await page.waitForTimeout(500);
  expect(await entry.boundingBox()).toEqual(before);
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Changed' }).first().waitFor();
});

test('the tags dialog knows its guide whatever view is open, and a tag in any spelling', async () => {
  const id = await page.evaluate(async () => {
    const guide = await api.guides.create({ title: 'Shelves' });
    await api.guides.setTags([guide.id], { add: ['lager', 'office'] });
    return guide.id;
  });
  await page.getByRole('region', { name: 'Tags' }).getByRole('button', { name: 'lager' }).click();
  const row = page.getByRole('row').filter({ hasText: 'Shelves' });
  await row.getByRole('button', { name: 'Guide actions' }).click();
  await page.getByRole('menuitem', { name: 'Edit tags…' }).click();
  const dialog = page.getByRole('dialog', { name: 'Tags for “Shelves”' });
  const chips = () => dialog.getByRole('group', { name: 'Current tags' }).innerText();
  await dialog.getByRole('button', { name: 'Remove lager' }).click();
  await expect.poll(chips).toBe('office');
  await page.keyboard.type('Office\n');
  await dialog.getByText('already there as “office”').waitFor();
  await page.keyboard.type('Lager\n');
  await expect.poll(chips).toMatch(/^Lager\s+office$/);
  await desktop.screenshot('tags');
  await dialog.getByRole('button', { name: 'Done' }).click();
  expect(await page.evaluate(async (id) => (await api.guides.get(id))!.tags, id)).toEqual([
    'office',
    'Lager',
  ]);
  await page.getByRole('button', { name: 'All guides' }).click();
});

test('the window takes no clicks while its file dialog is open', async () => {
  const button = page.getByRole('button', { name: 'Favorites', exact: true });
  const [, y] = await place(button);
  const favorites = { x: await page.evaluate(() => screenX + 20), y: Number(y) };
  const heading = page.getByRole('heading', { level: 1 });

  await page.getByRole('button', { name: 'Import' }).click();
  await page.getByRole('menuitem', { name: /^Guide files/ }).click();
  await eventually(async () => expect(await desktop.focusedWindow()).toBe('Import guides'));
  await desktop.click(favorites);
  await eventually(async () => {
    await desktop.press('Escape');
    expect(await desktop.focusedWindow()).toBe('Dovra');
  });
  expect(await heading.innerText()).toBe('All guides');
  // The page takes input again only once the dialog's program has ended.
  await eventually(async () => {
    await desktop.xdotool('mousemove_relative', '1', '0', 'mousemove_relative', '--', '-1', '0');
    expect(await button.evaluate((element) => element.matches(':hover'))).toBe(true);
  });
  await desktop.click(favorites);
  await eventually(async () => expect(await heading.innerText()).toBe('Favorites'));
});
