import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { readPolicy } from './policy';

let root: string;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'dovra-policy-'));
  mkdirSync(join(root, 'System32'));
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

/** A registry program that knows one value a hive; a hive without one ends with an error, as the real one does. */
function registry(hives: { HKLM?: string; HKCU?: string }): void {
  const cases = Object.entries(hives).map(
    ([hive, value]) =>
      `'${hive}\\SOFTWARE\\Policies\\Dovra') printf '\\r\\n${hive}\\r\\n    ${value}\\r\\n\\r\\n';;`,
  );
  const script = `#!/bin/sh\n[ "$1" = query ] || exit 2\ncase "$2" in\n${cases.join('\n')}\n*) echo missing >&2; exit 1;;\nesac\n`;
  writeFileSync(join(root, 'System32', 'reg.exe'), script, { mode: 0o755 });
}

it.each<[name: string, hives: Parameters<typeof registry>[0], disabled: boolean]>([
  ['the machine switches them off', { HKLM: 'DisableUpdates    REG_DWORD    0x1' }, true],
  ['the person alone does, as text', { HKCU: 'disableupdates    REG_SZ    1' }, true],
  [
    'the machine says no and the person yes',
    { HKLM: 'DisableUpdates    REG_DWORD    0x0', HKCU: 'DisableUpdates    REG_DWORD    0x1' },
    false,
  ],
  ['the value is binary', { HKLM: 'DisableUpdates    REG_BINARY    01' }, false],
  ['there is another value only', { HKLM: 'Other    REG_DWORD    0x1' }, false],
  ['there is no policy', {}, false],
])('reads the policy on updates when %s', (_name, hives, disabled) => {
  registry(hives);
  expect(readPolicy('win32', { SystemRoot: root })).toEqual({ disableUpdates: disabled });
});

it('finds no policy without a registry', () => {
  expect(readPolicy('win32', { SystemRoot: root })).toEqual({ disableUpdates: false });
  registry({ HKLM: 'DisableUpdates    REG_DWORD    0x1' });
  expect(readPolicy('linux', { SystemRoot: root })).toEqual({ disableUpdates: false });
});
