import { expect, test } from 'vitest';
import { Desktop } from '../../../test/e2e/desktop';
import { eventually } from '../../../test/support/enginePage';
import { closeX11, connectX11 } from '../x11/connection';
import { WindowCatcher } from './windowCatcher';

test('a window that the window manager already shows is taken off the screen', async () => {
  await Desktop.start();
  const { X, root, request } = await connectX11();
  const size = { width: 321, height: 123 };
  const catcher = new WindowCatcher(size);
  const window = X.AllocID();
  const parent = async () => (await request<{ parent: number }>('QueryTree', window)).parent;
  X.CreateWindow(window, root, 50, 50, size.width, size.height, 0, 0, 0, 0, {});
  X.MapWindow(window);
  await eventually(async () => expect(await parent()).not.toBe(root));

  catcher.follow(process.pid);
  expect(await catcher.next()).toBe(window);
  expect(await parent()).toBe(root);
  expect((await request('GetGeometry', window)).xPos).toBeLessThan(-size.width);
  await catcher.stop();
  await closeX11();
});
