import { expect, it, vi } from 'vitest';
import { ownName } from './ownWord';
import { ROLE, rolesOf } from './roles';
import { type Parts, play, ROOT, ref } from './testProgram';

vi.mock('./bus', () => import('./testProgram'));

const OWN = { 'explicit-name': 'true' };

it.each([
  ['what a page adds to the name', 'Sign in Emphasized', OWN, { 'Sign in': [10, 50] }, 'Sign in'],
  ['a text that is cut off', 'Save Emphasized', {}, { Save: [10, 40], Emphasized: [50, 80] }, 'Save'],
  [
    'no long text that is cut off at its end',
    'Quarterly report',
    {},
    { 'Quarterly report': [10, 140] },
    null,
  ],
  ['no name that goes with an icon', 'menu of Ada', OWN, { '☰': [10, 20] }, null],
  ['no name that goes with a letter', 'x Close', OWN, { x: [10, 8] }, null],
  ['no name that says it otherwise', 'Open the menu', OWN, { menu: [10, 40] }, null],
])('leaves to screen readers %s', async (_, name, attributes, texts: Record<string, number[]>, expected) => {
  const parts: Parts = {
    page: { parent: ROOT, role: ROLE.documentWeb, bounds: [0, 0, 900, 600] },
    button: { parent: 'page', role: rolesOf('Button')[0]!, name, attributes, bounds: [0, 0, 60, 30] },
  };
  for (const [text, [x, width]] of Object.entries(texts))
    parts[text] = { parent: 'button', role: ROLE.static, name: text, text, bounds: [x!, 8, width!, 14] };
  play({ toolkit: 'Chromium', parts });
  expect(await ownName(ref('button'), 'Button')).toBe(expected ?? name);
});

it('leaves out hidden words that Firefox counts to the place of the text before them', async () => {
  const parts: Parts = {
    page: { parent: ROOT, role: ROLE.documentWeb, bounds: [0, 0, 900, 600] },
    button: {
      parent: 'page',
      role: rolesOf('Button')[0]!,
      name: 'Edit order 5',
      bounds: [6, 131, 38, 23],
      text: 'Edit',
      textBounds: [12, 134, 74, 17],
    },
  };
  play({ toolkit: 'Gecko', parts });
  expect(await ownName(ref('button'), 'Button')).toBe('Edit');
});
