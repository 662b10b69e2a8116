import { expect, it, vi } from 'vitest';
import { ROLE } from './roles';
import { type Part, play, ROOT, ref } from './testProgram';
import { boundsWithin } from './textBounds';

vi.mock('./bus', () => import('./testProgram'));

const TEXT = 'x'.repeat(10);

/** Where the program shows the text that begins there, in letters of 8 by 14. */
function placesOf(x: number, y: number, control: Partial<Part>, toolkit = '') {
  const letters = Array.from(TEXT, (_, at) => [x + 8 * at, y, 8, 14]);
  const parts = {
    view: { parent: ROOT, role: ROLE.panel, bounds: [0, 0, 900, 700] },
    control: {
      parent: 'view',
      role: ROLE.text,
      bounds: [100, 50, 400, 200],
      text: TEXT,
      letters,
      ...control,
    },
  };
  play({ toolkit, parts });
  const shown = { control: ref('control'), text: TEXT, start: 0 };
  return boundsWithin(shown, { start: 0, end: TEXT.length }, { scale: 1, x: 0, y: 0 });
}

it('leaves a text that wraps to OCR where letters have no places', async () => {
  const control = { role: ROLE.static, bounds: [100, 50, 40, 32], textBounds: [0, 0, 0, 0] };
  expect(await placesOf(120, 60, control)).toEqual([]);
});

it('gives no place to a control that has just gone and has no size', async () => {
  const control = { role: ROLE.static, bounds: [0, 0, 0, 0], textBounds: [0, 0, 0, 0] };
  expect(await placesOf(0, 0, control)).toEqual([]);
});

it.each([
  ['a field that has scrolled its beginning away', 80, {}, { x: 100, width: 60 }],
  ['a page that Evince tells too far right', 80, { role: ROLE.page }, { x: 80, width: 80 }],
  [
    'a text right before a paragraph, which Firefox takes in',
    120,
    { role: ROLE.static, textBounds: [100, 60, 340, 70] },
    { x: 120, width: 80 },
  ],
  [
    'small print, whose two lines are no higher than a large one',
    120,
    { textBounds: [100, 60, 340, 28] },
    { x: 120, width: 80 },
  ],
])('finds a text in %s', async (_, x, control, place) => {
  expect(await placesOf(x, 60, control)).toEqual([{ y: 60, height: 14, ...place }]);
});

it('takes the frame of a field for a part of its text in Qt, which leaves it out', async () => {
  const places = await placesOf(100, 50, { bounds: [100, 50, 400, 22] }, 'Qt');
  expect(places).toEqual([{ x: 100, y: 50, width: 84, height: 22 }]);
});

it('takes all the room that a link may fill where its letters are told on one another, lying on their side', async () => {
  const letters = Array.from(TEXT, () => [120, 60, 16, 8]);
  expect(await placesOf(120, 60, { letters })).toMatchObject([{ x: 120, y: 60, width: 96, height: 16 }]);
  const narrow = await placesOf(120, 60, { letters, bounds: [100, 60, 70, 17] });
  expect(narrow).toMatchObject([{ x: 120, y: 60, width: 50, height: 16 }]);
});
