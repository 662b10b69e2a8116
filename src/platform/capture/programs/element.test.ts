import { expect, it, vi } from 'vitest';
import { describeElement } from './element';
import { ROLE } from './roles';
import { type Part, play, ROOT, ref } from './testProgram';

vi.mock('./bus', () => import('./testProgram'));

it.each<[what: string, part: Partial<Part>, isPointedOut: boolean]>([
  ['a pane of icons that its program does not tell', { role: ROLE.pageTabList }, false],
  ['a row of such icons', { role: ROLE.panel, bounds: [15, 48, 610, 56] }, false],
  ['a list with a name', { role: ROLE.list, name: 'Files' }, true],
  ['a button without a name', { role: ROLE.pushButton }, true],
  ['an icon made of a plain box', { role: ROLE.panel, bounds: [15, 48, 40, 40] }, true],
])('tells the place of a control, not of a nameless container: %s', async (_, part, isPointedOut) => {
  const whole: Part = { parent: ROOT, role: ROLE.window, bounds: [0, 0, 900, 600] };
  play({
    toolkit: 'gtk',
    parts: { whole, part: { ...whole, parent: 'whole', bounds: [170, 80, 470, 354], ...part } },
  });
  const { bounds } = await describeElement(ref('part'), { x: 0, y: 0, scale: 1 });
  expect(bounds.width > 0).toBe(isPointedOut);
});
