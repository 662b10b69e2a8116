import { expect, test } from 'vitest';
import { Desktop } from '../../../test/e2e/desktop';
import { Panel } from '../../../test/e2e/panel';
import { eventually } from '../../../test/support/eventually';
import { Tray } from './tray';

const ICON = { x: 12, y: 12 };

test('the icon stands in panels of both kinds, and goes when it is taken away', async () => {
  const desktop = await Desktop.start();
  const trayer = ['--edge', 'top', '--align', 'left', '--widthtype', 'request', '--height', '24'];
  const clicks: string[] = [];
  const tray = new Tray({
    icon: 'build/icon.ico',
    toolTip: 'Dovra',
    menu: [
      { label: 'Open Dovra_1', click: () => clicks.push('open') },
      { type: 'separator' },
      { label: 'Quit', click: () => clicks.push('quit') },
    ],
    onClick: () => clicks.push('icon'),
  });
  expect(tray.isShown).toBe(false);
  const old = desktop.program('trayer', ...trayer);
  await expect.poll(() => tray.isShown).toBe(true);
  await eventually(async () => {
    await desktop.click(ICON);
    expect(clicks).toContain('icon');
  }, 200);
  await desktop.click(ICON, 3);
  await eventually(async () => {
    await desktop.press('Down', 'Return');
    expect(clicks).toContain('open');
  });

  old.kill();
  await expect.poll(() => tray.isShown).toBe(false);
  const panel = await Panel.start(desktop);
  await expect.poll(() => tray.isShown).toBe(true);
  await eventually(() => panel.menu());
  expect(await panel.menu()).toEqual([
    { id: 1, label: 'Open Dovra__1' },
    { id: 2 },
    { id: 3, label: 'Quit' },
  ]);
  await panel.choose('Quit');
  expect(clicks.at(-1)).toBe('quit');

  tray.destroy();
  await eventually(() => expect(panel.menu()).rejects.toThrow());
});
