import { expect, it, vi } from 'vitest';
import { placedTextsIn } from './placedTexts';
import { ROLE } from './roles';
import { type Parts, play, ROOT } from './testProgram';

vi.mock('./bus', () => import('./testProgram'));

const [ADA, ALAN] = [
  [0, 50, 90, 20],
  [0, 80, 90, 20],
];
const [FIRST, SECOND] = [
  [300, 50, 60, 20],
  [300, 80, 60, 20],
];
const WINDOW = { parent: ROOT, role: ROLE.window, bounds: [0, 0, 900, 600] };

/** A list with a button in each row; the second one shows only a picture. */
const PROGRAMS: [toolkit: string, parts: Parts][] = [
  [
    'gtk',
    {
      ada: { parent: 'window', role: ROLE.label, name: 'Ada', bounds: ADA },
      first: { parent: 'window', role: ROLE.pushButton, name: 'Delete', bounds: FIRST },
      alan: { parent: 'window', role: ROLE.tableCell, name: 'Alan', bounds: ALAN },
      second: { parent: 'window', role: ROLE.pushButton, name: '', bounds: SECOND },
    },
  ],
  [
    'Gecko',
    {
      ada: { parent: 'window', role: ROLE.tableCell, bounds: ADA, text: 'Ada', textBounds: ADA },
      first: {
        parent: 'window',
        role: ROLE.pushButton,
        bounds: FIRST,
        text: 'Delete',
        textBounds: [310, 52, 40, 16],
      },
      alan: { parent: 'window', role: ROLE.paragraph, bounds: ALAN, text: 'Alan', textBounds: ALAN },
      second: { parent: 'window', role: ROLE.pushButton, bounds: SECOND, text: '' },
    },
  ],
];

it.each(PROGRAMS)('tells texts and controls of %s in reading order', async (toolkit, parts) => {
  const window = play({ toolkit, parts: { window: WINDOW, ...parts } });
  const told = await placedTextsIn(window, 'Button', 10_000);
  expect(told.map(({ text, bounds }) => [text, Object.values(bounds)])).toEqual([
    ['Ada', ADA],
    ['Delete', FIRST],
    ['Alan', ALAN],
    ['', SECOND],
  ]);
});
