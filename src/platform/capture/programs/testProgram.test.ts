import { execFileSync } from 'node:child_process';
import { expect, it, vi } from 'vitest';
import { Desktop } from '../../../../test/e2e/desktop';
import { elementAt } from './element';
import { play } from './testProgram';

vi.mock('./bus', () => import('./testProgram'));

it('plays what has been recorded of a program', async () => {
  const desktop = await Desktop.start();
  const place = ['--posx=100', '--posy=100', '--width=600', '--height=300'];
  desktop.program('yad', '--form', '--title=Customer', ...place, '--button=Save:0');
  await expect.poll(() => desktop.windows()).toHaveLength(1);
  const record = ['scripts/recordProgram.mjs', 'Customer'];
  const recorded = execFileSync(process.execPath, record, { env: desktop.env, encoding: 'utf8' });
  const window = play(JSON.parse(recorded));
  expect(await elementAt(window, { x: 650, y: 398 })).toMatchObject({ controlType: 'Button', label: 'Save' });
});
