import { beforeAll, expect, test, vi } from 'vitest';
import { Desktop } from '../../../test/e2e/desktop';
import { eventually } from '../../../test/support/eventually';
import { openX11 } from '../x11/connection';
import { parseAccelerator } from './accelerator';
import { globalShortcut } from './globalShortcut';

let desktop: Desktop;

beforeAll(async () => {
  desktop = await Desktop.start();
});

test('a shortcut is heard whatever the locks, once for each press, until it is given up', async () => {
  const heard = vi.fn();
  expect(await globalShortcut.register('CommandOrControl+Alt+R', heard)).toBe(true);
  await desktop.press('ctrl+alt+r', 'ctrl+r', 'Num_Lock', 'ctrl+alt+r', 'Caps_Lock', 'ctrl+alt+r');
  await eventually(() => expect(heard).toHaveBeenCalledTimes(3));

  await desktop.xdotool('keydown', 'ctrl', 'keydown', 'alt', 'keydown', 'r', 'sleep', '1');
  await desktop.xdotool('keyup', 'r', 'keyup', 'alt', 'keyup', 'ctrl');
  expect(heard).toHaveBeenCalledTimes(4);

  globalShortcut.unregisterAll();
  expect(await globalShortcut.register('Shift+F9', heard)).toBe(true);
  await desktop.press('ctrl+alt+r', 'shift+F9');
  await eventually(() => expect(heard).toHaveBeenCalledTimes(5));
});

test('a combination that is taken already is refused, by another program or here', async () => {
  const other = await openX11();
  await other.request('GrabKey', other.root, 0, 0, parseAccelerator('F5')!.keycode, 1, 1);
  expect(await globalShortcut.register('F5', () => {})).toBe(false);
  other.X.terminate();
  expect(await globalShortcut.register('CommandOrControl+F6', () => {})).toBe(true);
  expect(await globalShortcut.register('Ctrl+F6', () => {})).toBe(false);
});

test.each(['', 'Hyper+A', 'Alt+', 'Alt+Ä', 'Alt+R+S'])('“%s” is no combination', (text) => {
  expect(parseAccelerator(text)).toBeNull();
});
