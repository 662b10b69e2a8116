import { expect, it, vi } from 'vitest';
import { ROLE } from './roles';
import { type Part, play, ROOT, ref } from './testProgram';
import { visibleControls } from './visibleControls';

vi.mock('./bus', () => import('./testProgram'));

it('finds the controls of a panel that belongs to another process', async () => {
  const frame: Part = { parent: ROOT, role: ROLE.window, bounds: [0, 0, 640, 500] };
  // As Xfce's Settings tell of them.
  const parts: Record<string, Part> = {
    frame,
    socket: { ...frame, parent: 'frame', role: ROLE.filler, states: [], isSocket: true },
    panel: { ...frame, parent: 'socket', role: ROLE.filler },
    icons: { parent: 'panel', role: ROLE.pageTab, name: 'Icons', bounds: [100, 38, 34, 30] },
  };
  play({ toolkit: 'gtk', parts });
  expect(await visibleControls(ref('frame'), { roles: [ROLE.pageTab] })).toEqual([ref('icons')]);
});
