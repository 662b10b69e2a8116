import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { isFont } from './fonts';

test('fonts are told from what other buttons say', async () => {
  const installed = execFileSync('fc-match', ['--format', '%{family[0]} %{style[0]}']).toString();
  const fonts = ['Sans Bold', 'Monospace ', installed, 'Sans 6.0', 'Serif (12)', 'Sans Bold, 10 pt'];
  const names = [...fonts, 'Address Book', 'Sans', 'Make Bold', 'Page 2'];
  const told = await Promise.all(names.map(isFont));
  expect(names.filter((_, index) => told[index])).toEqual(fonts);
});
