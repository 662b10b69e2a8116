import { sanitizeStored } from '@shared/export/richtext';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type BrowserPage, openBrowserPage } from '../../../../../test/support/browserPage';
import type { Texts } from '../../../../../test/support/texts/page';

declare const texts: Texts;

let opened: BrowserPage;

beforeAll(async () => {
  opened = await openBrowserPage('test/support/texts/page.tsx');
});

afterAll(() => opened.browser.close());

beforeEach(() =>
  opened.page.evaluate(() => {
    texts.show(null);
    texts.commits.length = 0;
    texts.followed.length = 0;
  }),
);

const show = (value: string | null, stored?: string) =>
  opened.page.evaluate((html) => texts.show(...html), [value, stored] as const);
const commits = () => opened.page.evaluate(() => texts.commits);
const field = () => opened.page.getByRole('textbox', { name: 'Step 2 description' });
const leave = () => opened.page.getByRole('button', { name: 'Elsewhere' }).focus();
const tool = (name: string) => opened.page.getByRole('toolbar').getByRole('button', { name, exact: true });
const press = (...keys: string[]) =>
  keys.reduce((before, key) => before.then(() => opened.page.keyboard.press(key)), Promise.resolve());

const stepLink = (number: number) => `<a href="step:a">step ${number}</a>`;

async function paste(html: string) {
  await field().evaluate((element, content) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/html', content);
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }, html);
}

test.each([
  ['empty', ''],
  ['a list', '<p>You need:</p><ul><li><p>a key</p></li><li><p>a lock</p></li></ul>'],
  ['written by another program', 'Plain <b>bold</b><h2>Heading</h2><pre>code</pre>'],
])('a text that is only visited stays as it is stored: %s', async (_, stored) => {
  await show(stored);
  await field().focus();
  await leave();
  expect(await commits()).toEqual([]);
});

test('a text is as it was stored once what was typed is taken back', async () => {
  const typeAndSave = async () => {
    await field().focus();
    await press('End', 'x');
    await opened.page.waitForFunction(() => texts.commits.length > 0);
  };
  const stored = '<p>Press &quot;Save&quot;, <em><strong>now</strong></em></p>';
  await show(stored);
  await typeAndSave();
  await press('Backspace');
  await leave();
  expect((await commits()).at(-1)).toBe(stored);

  // The step that it names has another number by now. The field may be left in between.
  const named = (number: number, more = '') => `<p><a href="step:a">step ${number}</a>${more}</p>`;
  await show(named(5), named(4));
  await field().focus();
  await press('End', '!');
  await leave();
  expect((await commits()).at(-1)).toBe(named(4, '!'));
  await show(null);
  await show(named(5, '!'), named(4, '!'));
  await field().focus();
  await press('End', 'Backspace');
  await leave();
  expect((await commits()).at(-1)).toBe(named(4));

  // It was deleted, and may be brought back.
  await show(null);
  await show('<p><a href="step:a">a step</a></p>', named(4));
  await field().focus();
  await press('End', '!');
  await leave();
  expect((await commits()).at(-1)).toBe(named(4, '!'));

  // Also later, in a field that has come anew.
  const typed = '<p>Press Save and wait </p>';
  await show(null);
  await opened.page.evaluate(() => texts.commits.splice(0));
  await show(typed);
  await typeAndSave();
  const [longer] = await commits();
  await show(null);
  await show(longer!);
  await field().focus();
  await press('End', 'Backspace');
  await leave();
  expect((await commits()).at(-1)).toBe(typed);
});

test('all that the toolbar and the keys write is plain rich text', async () => {
  await show('');
  await field().focus();
  await press('Control+b');
  await opened.page.keyboard.type('Press');
  await press('Control+b');
  await opened.page.keyboard.type(' [[Key]] on www.example.com or setup.zip ');
  await press('Enter');
  await tool('Numbered list').click();
  await opened.page.keyboard.type('one');
  await press('Shift+Enter');
  await opened.page.keyboard.type('more');
  expect(await opened.page.locator('.vl-token').textContent()).toBe('[[Key]]');
  await leave();
  // Slow typing is also saved on the way.
  expect((await commits()).at(-1)).toBe(
    '<p><strong>Press</strong> [[Key]] on <a href="https://www.example.com">www.example.com</a> or setup.zip </p>' +
      '<ol><li><p>one<br>more</p></li></ol>',
  );
});

test('an emptied text is handed over as empty, also at a pause', async () => {
  await show('<p>Old</p>');
  await field().focus();
  await press('Control+a', 'Delete');
  await expect.poll(commits).toEqual(['']);
});

test('a text that goes away while it is typed hands over what was typed', async () => {
  await show('');
  await field().pressSequentially('Half a sen');
  await show(null);
  await expect.poll(commits).toEqual(['<p>Half a sen</p>']);
});

test('a change from elsewhere shows at once, but not in a text being typed', async () => {
  await show('<p>One</p>');
  await field().focus();
  await show('<p>Two</p>');
  expect(await field().innerText()).toBe('Two');
  await field().press('Control+End');
  await opened.page.keyboard.type(' more');
  await show('<p>Three</p>');
  expect(await field().innerText()).toBe('Two more');
  await leave();
  expect(await commits()).toEqual(['<p>Two more</p>']);
});

test('unsafe addresses never become links', async () => {
  const unsafe = 'javascript:alert(1)';
  await show(`<p><a href="${unsafe}">loaded</a></p>`);
  await field().focus();
  await press('Control+End');
  // The browser tells the editor a moment later where the cursor is.
  await opened.page.waitForTimeout(100);
  await paste(`<a href="${unsafe}">pasted</a>`);
  await tool('Link').click();
  await opened.page.getByLabel('URL').fill(unsafe);
  await press('Enter');
  await opened.page.getByRole('alert').filter({ hasText: 'can’t be a link' }).waitFor();
  await press('Control+a');
  await tool('Link').click();
  await opened.page.getByLabel('URL').fill(unsafe);
  await press('Enter');
  await leave();
  expect(await field().locator('a').count()).toBe(0);
  expect((await commits()).at(-1)).toBe('<p>loadedpasted</p>');
});

test.each([
  [
    'a web page',
    '<h2>Rates</h2><table><tr><th>Plan</th><th></th><th>Price</th></tr>' +
      '<tr><td><p>Free</p></td><td></td><td><a href="https://example.com">0 €</a></td></tr></table><p>Now</p>',
    '<p><strong>Rates</strong></p><p>Plan | Price</p>' +
      '<p>Free | <a href="https://example.com">0 €</a></p><p>Now</p>',
  ],
  [
    'a mail laid out with a table',
    '<table><tr><td>&nbsp;</td><td><p>Dear all,</p><p>Do this:</p><ol><li>One</li><li>Two</li></ol></td></tr>' +
      '<tr><td>Regards</td></tr><tr><td>Sam</td></tr></table>',
    '<p>Dear all,</p><p>Do this:</p><ol><li><p>One</p></li><li><p>Two</p></li></ol><p>Regards</p><p>Sam</p>',
  ],
  [
    'a table with a caption and styles',
    '<table><caption>Prices</caption><tr><td>H<sub>2</sub>O</td><td><style>.a{color:red}</style></td>' +
      '<td>still<p>or</p>sparkling<br>water</td></tr></table>',
    '<p>Prices</p><p>H2O | still or sparkling water</p>',
  ],
  [
    'an office program',
    [
      ['l0 level1', '·', 'a key'],
      ['l0 level2', 'o', 'a spare key'],
      ['l0 level1', '·', 'a lock'],
      ['l1 level1', '1.', 'Open it'],
    ]
      .map(
        ([list, sign, text]) =>
          `<p class=MsoListParagraph style='text-indent:-18pt;mso-list:${list} lfo1'><![if !supportLists]>` +
          `<span style='mso-list:Ignore'>${sign}<span>&nbsp; </span></span><![endif]>${text}<o:p></o:p></p>`,
      )
      .join('\n'),
    '<ul><li><p>a key</p><ul><li><p>a spare key</p></li></ul></li><li><p>a lock</p></li></ul>' +
      '<ol><li><p>Open it</p></li></ol>',
  ],
])('text pasted from %s keeps its form', async (_, pasted, kept) => {
  await show('');
  await field().focus();
  await paste(pasted);
  await leave();
  expect(await commits()).toEqual([kept]);
});

test('what other programs hide in a text is not pasted', async () => {
  await show('');
  await field().focus();
  await paste(
    `<html><head><style><!-- p.Form, p.Key {display:none;mso-hide:all} --></style></head><body>
      <p>Press Reset.<span style="color: red; display: none"> PIN 4711</span></p><p class=Key>9981</p>
      <p>Pay <a style='mso-comment-reference:JD_1'>it</a><span class=MsoCommentReference><a>[JD1]</a></span>.</p>
      <div style='mso-element:comment-list'><p>Never pays</p></div></body></html>`,
  );
  await leave();
  expect(await commits()).toEqual(['<p>Press Reset.</p><p>Pay it.</p>']);
});

test('the link dialog links the selected text, or writes the address', async () => {
  await show('<p>Manual</p>');
  await field().focus();
  await press('Control+a');
  await tool('Link').click();
  await opened.page.getByLabel('URL').fill('example.com/a');
  await press('Enter');
  await expect.poll(() => field().locator('a').count()).toBe(1);
  await press('End');
  await opened.page.keyboard.type(': ');
  await tool('Link').click();
  await opened.page.getByLabel('URL').fill('mailto:me@example.com');
  await press('Enter');
  await expect.poll(() => field().locator('a').count()).toBe(2);
  await leave();
  expect((await commits()).at(-1)).toBe(
    '<p><a href="https://example.com/a">Manual</a>: <a href="mailto:me@example.com">mailto:me@example.com</a></p>',
  );
});

test('steps are linked from the menu and followed with a click', async () => {
  await show('<p>See</p>');
  await field().focus();
  await press('Control+End', 'Space');
  await tool('Link to step').click();
  await opened.page.getByRole('menuitem', { name: 'Open settings' }).click();
  await opened.page.keyboard.type(', then ');
  await tool('Link to step').press('Enter');
  await press('ArrowDown', 'ArrowDown', 'Enter');
  const link = field().getByRole('link', { name: 'step 1' });
  await link.click();
  expect(await opened.page.evaluate(() => texts.followed)).toEqual([]);
  await link.click({ modifiers: ['Control'] });
  await leave();
  await link.click();
  expect(await opened.page.evaluate(() => texts.followed)).toEqual(['a', 'a']);
  expect((await commits()).at(-1)).toBe(
    '<p>See <a href="step:a">step 1</a>, then <a href="step:b">Before you start</a></p>',
  );
  expect(await field().evaluate((element) => element === document.activeElement)).toBe(false);
});

test('the cursor stays where it is when a link in the text is renumbered', async () => {
  const text = (number: number) =>
    `<p>As in <a href="#step-a">step ${number}</a>, press it. Then press it.</p>`;
  await show(text(9));
  await field().focus();
  await press('End', ...Array(' Then press it.'.length).fill('ArrowLeft'));
  // The editor hears of a moved cursor a little later.
  await opened.page.evaluate(() => new Promise(requestAnimationFrame));
  await show(text(10));
  await opened.page.keyboard.type(' twice');
  await leave();
  expect(await commits()).toEqual([text(10).replace('it.', 'it. twice')]);
});

test('a text from elsewhere comes in around the cursor once the typed one is saved, and undo begins anew', async () => {
  await show('<p>Close it.</p>');
  await field().focus();
  await press('End');
  await opened.page.keyboard.type(' Be quick.');
  await opened.page.waitForFunction(() => texts.commits.at(-1)?.includes('quick.'));
  await show('<p>Close it. Be quick.</p>');
  await show('<p>Close it. Wear gloves. Be quick.</p>');
  await opened.page.keyboard.type('!');
  expect(await field().textContent()).toBe('Close it. Wear gloves. Be quick.!');
  await press('Control+z', 'Control+z');
  expect(await field().textContent()).toBe('Close it. Wear gloves. Be quick.');
});

test.each([
  ['leaves a text that others rewrote', 'Click on save.', ['Select Save now.'], 'Select Save now.'],
  ['takes back a link that got another number', stepLink(1), [stepLink(2), stepLink(1)], ''],
])('undo %s once the text was left', async (_, own, [shown, stored], left) => {
  await show('');
  await field().focus();
  await paste(own);
  await leave();
  await show(`<p>${own}</p>`);
  await show(`<p>${shown}</p>`, stored && `<p>${stored}</p>`);
  await field().focus();
  await press('Control+z');
  expect(await field().textContent()).toBe(left);
});

test.each([
  '<p>Press &quot;Save&quot; &amp; wait&nbsp;5 s: <a href="https://x.org/?a=1&amp;b=2" target="_blank">here</a> is more</p>',
  '<p><strong>Never </strong><strong>touch</strong> <em><strong>hot</strong></em> pans<br>or <b>cold</b> ones</p>',
  "<ul><li><p>It's &lt;1&gt;</p></li></ul><ol><li><p><em>a</em><strong><em>b</em></strong></p></li></ol><p>end</p>",
])('a text from elsewhere is stored as the editor writes it: %s', async (html) => {
  const stored = sanitizeStored(html);
  await show(stored);
  await field().focus();
  await press('Control+End', '!');
  await leave();
  expect((await commits()).at(-1)).toBe(stored.replace(/<\/p>$/, '!</p>'));
});

test('line feeds in a stored text never show', async () => {
  const stored = (number: number) =>
    `<ul>\n<li>\n<p>Do it<br>\n  as in\n<a href="step:a">step ${number}</a></p></li></ul>`;
  await show(stored(4));
  await show(stored(5));
  await field().focus();
  await press('Control+End', '!');
  await leave();
  expect((await commits()).at(-1)).toBe(
    '<ul><li><p>Do it<br>as in <a href="step:a">step 5</a>!</p></li></ul>',
  );
});

test('undo brings a word back between its blanks after a link got another number', async () => {
  const text = (words: string, number: number) =>
    `<ul><li><p>${words}</p></li></ul><p>${stepLink(number)}</p>`;
  const shown = (words: string, number: number) => show(text(words, number), text(words, 2));
  await shown('Go right back', 2);
  await field()
    .getByText('Go right back')
    .evaluate(({ firstChild: text }) => {
      getSelection()!.setBaseAndExtent(text!, 'Go '.length, text!, 'Go right'.length);
      document.dispatchEvent(new Event('selectionchange'));
    });
  await press('Delete');
  await leave();
  await shown('Go  back', 3);
  expect(await field().locator('li, p').allTextContents()).toEqual(['Go  back', 'Go  back', 'step 3']);
  await field().getByText('Go').click();
  await press('Control+z');
  expect(await field().locator('p').allTextContents()).toEqual(['Go right back', 'step 3']);
});
