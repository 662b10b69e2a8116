import { expect, it, vi } from 'vitest';
import { extentsOf } from './extents';
import { ROLE, rolesOf } from './roles';
import { play, ROOT, ref } from './testProgram';

vi.mock('./bus', () => import('./testProgram'));

it.each([
  ['an ordinary screen', [104, 187, 592, 309], [200, 140, 34, 34]],
  ['a screen at 150 %', [156, 281, 888, 464], [300, 210, 51, 51]],
  ['a screen at 200 %', [208, 374, 1184, 618], [400, 280, 68, 68]],
])('places the toolbar and the page of Chromium in the same pixels on %s', async (_, page, button) => {
  play({
    toolkit: 'Chromium',
    parts: {
      frame: { parent: ROOT, role: rolesOf('Window')[0]!, bounds: [100, 100, 600, 400] },
      reload: { parent: 'frame', role: ROLE.pushButton, bounds: [200, 140, 34, 34] },
      pane: { parent: 'frame', role: ROLE.panel, bounds: [104, 187, 592, 309] },
      page: { parent: 'pane', role: ROLE.documentWeb, bounds: page },
      text: { parent: 'page', role: ROLE.static, bounds: [210, 380, 80, 20] },
    },
  });
  expect(Object.values(await extentsOf(ref('reload')))).toEqual(button);
  expect(Object.values(await extentsOf(ref('text')))).toEqual([210, 380, 80, 20]);
});
