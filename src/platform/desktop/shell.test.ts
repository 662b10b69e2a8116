import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { shell } from './shell';

const folder = mkdtempSync(join(tmpdir(), 'dovra-shell-'));
const { PATH } = process.env;

afterAll(() => {
  process.env.PATH = PATH;
  rmSync(folder, { recursive: true });
});

/** Stands in for the desktop's opener: keeps what it is given and ends with the given code. */
function opener(code: number): () => string {
  const file = join(folder, 'xdg-open');
  writeFileSync(file, `#!/bin/sh\nprintf '%s' "$#:$1" > '${folder}/given'\nexit ${code}\n`);
  chmodSync(file, 0o755);
  process.env.PATH = `${folder}:${PATH}`;
  return () => readFileSync(join(folder, 'given'), 'utf8');
}

test('opens addresses and files as they are, and tells what went wrong', async () => {
  const opened = opener(0);
  await shell.openExternal('https://example.org/?q=$(id)&a="b c"');
  expect(opened()).toBe('1:https://example.org/?q=$(id)&a=%22b%20c%22');
  expect(await shell.openPath('/tmp/a `b`; $c\nd')).toBe('');
  expect(opened()).toBe('1:/tmp/a `b`; $c\nd');

  opener(3);
  expect(await shell.openPath('/tmp/x')).toBe('No program on this computer can open it');
  expect(await shell.showItemInFolder('/tmp/x')).toBe('No program on this computer can open it');
  await expect(shell.openExternal('mailto:a@example.org')).rejects.toThrow('No program');
  await expect(shell.openExternal('--help')).rejects.toThrow('Invalid URL');
});
