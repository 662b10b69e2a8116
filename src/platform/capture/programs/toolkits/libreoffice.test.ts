import { expect, it, vi } from 'vitest';
import { extentsOf } from '../extents';
import { ROLE } from '../roles';
import { play, ROOT, ref } from '../testProgram';

vi.mock('../../processes', () => ({ processName: () => 'soffice.bin' }));
vi.mock('../bus', () => import('../testProgram'));

it('moves what LibreOffice tells to where its window shows it', async () => {
  // Calc in a window with borders, whose tools are told as if it stood a little farther right.
  const parts = {
    window: { parent: ROOT, role: ROLE.panel, bounds: [-1, -2, 1502, 957], name: 'Plan.ods' },
    content: { parent: 'window', role: ROLE.panel, bounds: [0, 20, 1500, 930] },
    frame: { parent: 'content', role: ROLE.rootPane, bounds: [9, 48, 1500, 903], name: 'Plan.ods' },
    tool: { parent: 'frame', role: ROLE.panel, bounds: [13, 89, 207, 34] },
  };
  play({ toolkit: 'gtk', parts });
  expect(await extentsOf(ref('tool'))).toEqual({ x: 4, y: 88, width: 207, height: 34 });
});
