import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { eventually } from '../../../test/support/eventually';
import { writeLoginItem } from './loginItem';

const folder = mkdtempSync(join(tmpdir(), 'dovra-login-'));

afterAll(() => rmSync(folder, { recursive: true }));

test('the desktop starts the command with every argument as it was given', async () => {
  process.env.XDG_CONFIG_HOME = folder;
  const args = ['--hidden', 'a "b" \\n $HOME `c` 100% %f', `it's`];
  writeLoginItem(['/bin/sh', '-c', `printf '%s\\n' "$@" > '${folder}/given'`, 'sh', ...args]);
  const entry = join(folder, 'autostart/dovra.desktop');
  execFileSync('gio', ['launch', entry]);
  await eventually(() => expect(readFileSync(join(folder, 'given'), 'utf8')).toBe(`${args.join('\n')}\n`));

  writeLoginItem(null);
  expect(existsSync(entry)).toBe(false);
});
