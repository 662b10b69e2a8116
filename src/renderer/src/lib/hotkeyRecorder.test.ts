import { expect, test } from 'vitest';
import { acceleratorFromEvent, formatAccelerator } from './hotkeyRecorder';

const press = (code: string, held: string[], key = '') =>
  acceleratorFromEvent({
    code,
    key,
    ctrlKey: held.includes('ctrl'),
    altKey: held.includes('alt'),
    shiftKey: held.includes('shift'),
    metaKey: held.includes('meta'),
  });

test.each([
  ['KeyR', ['alt', 'ctrl'], 'CommandOrControl+Alt+R', 'Ctrl+Alt+R'],
  ['Digit1', ['meta', 'shift'], 'Shift+Super+1', 'Shift+Super+1'],
  ['Numpad5', ['ctrl'], 'CommandOrControl+num5', 'Ctrl+num5'],
  ['ArrowUp', ['alt'], 'Alt+Up', 'Alt+Up'],
  ['F12', ['shift'], 'Shift+F12', 'Shift+F12'],
  ['PrintScreen', ['alt'], 'Alt+PrintScreen', 'Alt+PrintScreen'],
])('%s with %j is stored as %s and shown as %s', (code, held, stored, shown) => {
  expect(press(code, held)).toBe(stored);
  expect(formatAccelerator(stored)).toBe(shown);
});

test.each([
  ['no modifier', 'KeyR', []],
  ['only modifiers', 'AltLeft', ['ctrl', 'alt']],
  ['a key that hotkeys cannot have', 'Minus', ['ctrl']],
  ['a keypad key without a digit', 'NumpadAdd', ['ctrl']],
  ['a modifier in the place of another key', 'PrintScreen', ['ctrl', 'meta'], 'Meta'],
])('%s makes no hotkey', (_, code, held, key?: string) => {
  expect(press(code, held, key)).toBeNull();
});
