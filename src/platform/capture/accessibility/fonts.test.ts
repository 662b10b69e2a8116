import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { isFont } from './fonts';

test('fonts are told from what other buttons say', async () => {
  const installed = execFileSync('fc-match', ['--format', '%{family[0]} %{style[0]}']).toString();
  const names = ['Sans Bold', 'Monospace ', installed, 'Address Book', 'Sans', 'Make Bold'];
  const told = await Promise.all(names.map(isFont));
  expect(names.filter((_, index) => told[index])).toEqual(['Sans Bold', 'Monospace ', installed]);
});
