import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { Desktop } from '../../../test/e2e/desktop';
import { eventually } from '../../../test/support/eventually';
import { openScreen, screen } from './screen';

test('knows the displays at their scale, and what panels leave of them', async () => {
  const desktop = await Desktop.start();
  const set = (name: string, format: string, value: string) =>
    execFileSync('xprop', ['-root', '-f', name, format, '-set', name, value], { env: desktop.env });
  set('RESOURCE_MANAGER', '8s', 'Xft.dpi:\t144');
  await openScreen();
  const [display] = screen.getAllDisplays();
  expect(display).toMatchObject({
    id: 'screen',
    scaleFactor: 1.5,
    physicalBounds: { x: 0, y: 0, width: 1600, height: 1000 },
  });
  expect(screen.dipToPhysical(display!.bounds)).toEqual(display!.physicalBounds);
  expect(screen.getDisplayNearestPoint({ x: 5000, y: -10 })).toBe(display);

  desktop.program('trayer', '--edge', 'top', '--height', '30', '--SetPartialStrut', 'true');
  await eventually(() => expect(screen.getPrimaryDisplay().workArea).toMatchObject({ x: 0, y: 20 }));

  await desktop.xdotool('mousemove', '300', '600');
  expect(await screen.getCursorScreenPoint()).toEqual({ x: 200, y: 400 });
});
