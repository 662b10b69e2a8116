import { expect, test } from 'vitest';
import { appName, href } from './captureFacts';

test.each([
  ['MSEDGE.EXE', 'Edge'],
  ['explorer.exe', 'File Explorer'],
  ['notepad.exe', 'Notepad'],
  ['gnome-terminal', 'Gnome-terminal'],
  ['constructor', 'Constructor'],
])('the program %s is called %s', (file, name) => {
  expect(appName(file)).toBe(name);
});

test.each([
  ['example.com/a', 'https://example.com/a'],
  ['HTTP://example.com', 'HTTP://example.com'],
  ['javascript:alert(1)', 'https://javascript:alert(1)'],
])('the recorded address %s leads to %s', (address, link) => {
  expect(href(address)).toBe(link);
});
