import { execFileSync } from 'node:child_process';
import { join } from 'node:path';

interface Policy {
  disableUpdates: boolean;
}

interface RegistryValue {
  type: string;
  data: string;
}

const POLICY_KEY = 'SOFTWARE\\Policies\\Dovra';
const VALUE_LINE = /^\s+(\S+)\s+(REG_[A-Z_]+)\s*(.*)$/;

/** The values in the output of a registry query, by name in lower case. */
function parseRegQuery(output: string): Map<string, RegistryValue> {
  const values = new Map<string, RegistryValue>();
  for (const line of output.split(/\r?\n/)) {
    const [, name, type, data] = VALUE_LINE.exec(line) ?? [];
    if (name && type) values.set(name.toLowerCase(), { type, data: (data ?? '').trim() });
  }
  return values;
}

function isOn(value: RegistryValue | undefined): boolean {
  if (value?.type === 'REG_DWORD' || value?.type === 'REG_QWORD') return Number(value.data) === 1;
  return value?.type === 'REG_SZ' && value.data === '1';
}

function queryHive(hive: 'HKLM' | 'HKCU', env: NodeJS.ProcessEnv): Map<string, RegistryValue> {
  // By its full path: a bare name could find a program in the folder that the application started from.
  const program = join(env.SystemRoot || env.windir || 'C:\\Windows', 'System32', 'reg.exe');
  try {
    const output = execFileSync(program, ['query', `${hive}\\${POLICY_KEY}`], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
      timeout: 5000,
      windowsHide: true,
    });
    return parseRegQuery(output);
  } catch {
    return new Map();
  }
}

/** What the organisation rules for this computer; its word for the machine goes before the person's. */
export function readPolicy(platform: string = process.platform, env = process.env): Policy {
  if (platform !== 'win32') return { disableUpdates: false };
  const name = 'disableupdates';
  return { disableUpdates: isOn(queryHive('HKLM', env).get(name) ?? queryHive('HKCU', env).get(name)) };
}
