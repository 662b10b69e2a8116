import { execFileSync } from 'node:child_process';
import { expect, test, vi } from 'vitest';
import { Desktop } from '../../../test/e2e/desktop';
import { openScreen, screen } from './screen';

test('knows the displays at once, and follows a change of their scale', async () => {
  const desktop = await Desktop.start();
  await openScreen();
  const whole = { x: 0, y: 0, width: 1600, height: 1000 };
  expect(screen.getPrimaryDisplay()).toMatchObject({ scaleFactor: 1, bounds: whole, physicalBounds: whole });
  expect(screen.getDisplayNearestPoint({ x: 5000, y: -10 })).toBe(screen.getPrimaryDisplay());

  const resource = ['-root', '-f', 'RESOURCE_MANAGER', '8s', '-set', 'RESOURCE_MANAGER', 'Xft.dpi:\t144'];
  execFileSync('xprop', resource, { env: desktop.env });
  await vi.waitFor(() => expect(screen.getPrimaryDisplay().scaleFactor).toBe(1.5));
  await desktop.xdotool('mousemove', '300', '600');
  expect(await screen.getCursorScreenPoint()).toEqual({ x: 200, y: 400 });
  const region = { x: 101, y: 7, width: 333, height: 55 };
  expect(screen.toPhysical(screen.toDip(region))).toEqual(region);
});
