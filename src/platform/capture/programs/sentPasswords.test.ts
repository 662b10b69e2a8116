import { setTimeout } from 'node:timers/promises';
import { expect, it, vi } from 'vitest';
import { shownPasswordsIn } from './passwordPlaces';
import { listenForMasks, lookForPasswords } from './passwords';
import { ROLE, rolesOf } from './roles';
import { type Part, play, program, ref } from './testProgram';
import { webAddressOf } from './webAddress';

vi.mock('./bus', () => import('./testProgram'));

const BAR = { x: 100, y: 10, width: 500, height: 20 };
const named = { 'html-input-name': 'word' };

it.each([
  ['by its name', 'Chromium', named, '/done?user=olga&word=Sommer77', '/done?user=olga&word='],
  ['by its length', 'Gecko', {}, '/done?user=olga&w%5B%5D=S%C3%B6mmer77', '/done?user=olga&w%5B%5D='],
  ['in the page itself', 'Gecko', {}, '/login?user=olga&key=Sommer77#top', '/login?user=olga&key=#top'],
  ['unless the form was not sent so', 'Gecko', {}, '/start?tab=overview', '/start?tab=overview'],
  ['nor others of its length', 'Chromium', named, '/start?tab=overview', '/start?tab=overview'],
])('a password that is sent with an address is known %s', async (_, toolkit, attributes, next, kept) => {
  const host = `http://${toolkit}${next.length}.example`.toLowerCase();
  const field: Part = { parent: 'page', role: ROLE.text, bounds: [100, 100, 200, 20], text: 'olga' };
  const parts: Record<string, Part> = {
    browser: { parent: '/org/a11y/atspi/accessible/root', role: ROLE.window, bounds: [0, 0, 900, 600] },
    bar: { parent: 'browser', role: rolesOf('Edit').at(-1)!, bounds: Object.values(BAR), text: host },
    page: { parent: 'browser', role: ROLE.documentWeb, bounds: [0, 50, 900, 550], address: `${host}/login` },
    user: field,
    key: { ...field, role: ROLE.passwordText, text: '•••', bounds: [100, 130, 200, 20], attributes },
  };
  const window = play({ toolkit, parts });
  await lookForPasswords(window);
  expect(await shownPasswordsIn(window)).toEqual([]);
  await listenForMasks();
  program.parts.key!.text = '••••••••';
  program.tell({
    source: ref('key'),
    name: 'TextChanged',
    detail: 'insert',
    value: 3,
    length: 5,
    content: '',
  });
  await setTimeout(10);

  delete program.parts.user;
  delete program.parts.key;
  // A browser that opens a page may tell none for a moment, while its address bar shows the next address.
  const { page } = program.parts;
  delete program.parts.page;
  expect(await shownPasswordsIn(window)).toEqual([BAR]);
  program.parts.page = { ...page!, address: host + next };
  program.parts.bar!.text = host + next;
  expect(await webAddressOf(window)).toBe(host + kept);
  expect(await shownPasswordsIn(window)).toEqual(next === kept ? [] : [BAR]);

  program.parts.page!.address = 'http://other.example/?word=1&key=2';
  expect(await webAddressOf(window)).toBe('http://other.example/?word=1&key=2');
  expect(await shownPasswordsIn(window)).toEqual([]);
  delete program.parts.page;
  expect(await shownPasswordsIn(window), 'the page after the next one is being opened').toEqual([]);
});
