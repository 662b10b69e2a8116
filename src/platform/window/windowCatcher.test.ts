import { expect, test } from 'vitest';
import { Desktop } from '../../../test/e2e/desktop';
import { eventually } from '../../../test/support/eventually';
import { closeX11, connectX11 } from '../x11/connection';
import { WindowCatcher } from './windowCatcher';

test('a window that already shows is taken off the screen, and cannot come back by itself', async () => {
  await Desktop.start();
  const { X, root, request } = await connectX11();
  const size = { width: 321, height: 123 };
  const catcher = new WindowCatcher(size);
  const window = X.AllocID();
  X.CreateWindow(window, root, 50, 50, size.width, size.height, 0, 0, 0, 0, {});
  X.MapWindow(window);
  const isManaged = async () => (await request<{ parent: number }>('QueryTree', window)).parent !== root;
  await eventually(async () => expect(await isManaged()).toBe(true));

  catcher.follow(process.pid);
  expect(await catcher.next()).toBe(window);
  X.ConfigureWindow(window, { x: 10, y: 10 });
  const { destX } = await request<{ destX: number }>('TranslateCoordinates', window, root, 0, 0);
  expect(destX).toBeLessThan(-size.width);
  await catcher.stop();
  await closeX11();
});
