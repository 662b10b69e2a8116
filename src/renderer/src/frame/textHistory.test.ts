import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type BrowserPage, openBrowserPage } from '../../../../test/support/browserPage';

let opened: BrowserPage;
let page: Page;

beforeAll(async () => {
  opened = await openBrowserPage('test/support/fields/page.tsx');
  page = opened.page;
});
afterAll(() => opened.browser.close());
beforeEach(() => page.reload());

const NAMES = ['Title 1', 'Title 2', 'Name', 'Notes', 'Description'];
const field = (name: string) => page.getByRole('textbox', { name, exact: true });
const texts = () =>
  page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>('[aria-label]:is(input, textarea, [contenteditable])')].map(
      (text) => ('value' in text ? (text.value as string) : text.textContent),
    ),
  );

/** As from the menu of a text: the browser then changes what was typed last, wherever that is. */
async function fromMenu(command: 'undo' | 'redo'): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'F20', commands: [command] });
  await session.detach();
}

test.each([1, 2])(
  'undo and redo go through what was written in this text, and change no other (seed %i)',
  async (seed) => {
    let random = seed * 7919;
    const upTo = (count: number) => {
      random = (random * 48_271) % 2_147_483_647;
      return random % count;
    };
    const press = (key: string) => page.keyboard.press(key);
    const pasts = (await texts()).map((text) => [text]);
    let place = 0;
    for (let round = 0; round < 15; round++) {
      place = (place + 1 + upTo(NAMES.length - 1)) % NAMES.length;
      await field(NAMES[place]!).click();
      await press(upTo(2) ? 'Control+a' : 'End');
      await page.keyboard.type(`${round} words`);
      if (upTo(3) === 0) await press('Backspace');
      pasts[place]!.push((await texts())[place]!);
    }
    for (const [place, past] of pasts.entries()) {
      await field(NAMES[place]!).click();
      const others = (await texts()).toSpliced(place, 1);
      const walk = async (key: string) => {
        const seen = new Set([(await texts())[place]!]);
        for (let count = 0; count < 12; count++) {
          await press(key);
          const now = await texts();
          seen.add(now[place]!);
          expect(now.toSpliced(place, 1)).toEqual(others);
        }
        return [...seen];
      };
      // A formatted text may take several states back at once.
      const isOwn = NAMES[place] !== 'Description';
      const back = await walk('Control+z');
      expect(isOwn ? back : back.at(-1)).toEqual(isOwn ? past.toReversed() : past[0]);
      const again = await walk(upTo(2) ? 'Control+Shift+z' : 'Control+y');
      expect(isOwn ? again : again.at(-1)).toEqual(isOwn ? past : past.at(-1));
    }
  },
);

test('the menu’s undo changes the text that has the keyboard', async () => {
  const start = await texts();
  await field('Description').click();
  await page.keyboard.type('A');
  await field('Title 1').click();
  await page.keyboard.type('B');
  const typed = await texts();
  await field('Title 2').click();
  await fromMenu('undo');
  expect(await texts()).toEqual(typed);
  await page.getByRole('button', { name: 'Elsewhere' }).focus();
  await fromMenu('undo');
  expect(await texts()).toEqual(typed);
  await field('Description').focus();
  await fromMenu('undo');
  expect(await texts()).toEqual(typed.with(4, start[4]!));
  await field('Title 1').focus();
  await fromMenu('undo');
  expect(await texts()).toEqual(start);
  await fromMenu('redo');
  expect(await texts()).toEqual(typed.with(4, start[4]!));
});

test('a paragraph pasted over a title and a composed word are taken back whole', async () => {
  const session = await page.context().newCDPSession(page);
  const start = await texts();
  await field('Title 1').click();
  await page.keyboard.press('Control+a');
  await page.keyboard.insertText('A whole\nparagraph\n');
  expect((await texts())[0]).toBe('A whole paragraph ');
  await page.keyboard.press('Control+z');
  expect(await texts()).toEqual(start);

  await page.keyboard.press('End');
  for (const text of ['n', 'に', 'にh', 'にほ'])
    await session.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  await session.send('Input.insertText', { text: '日本' });
  expect((await texts())[0]).toBe('First日本');
  await page.keyboard.press('Control+z');
  expect(await texts()).toEqual(start);
  await page.keyboard.press('Control+y');
  expect((await texts())[0]).toBe('First日本');
});
