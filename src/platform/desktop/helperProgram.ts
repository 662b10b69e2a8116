import { type ChildProcessByStdio, spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import { textEnvironment } from '../textEnvironment';

/** The exit code when the program is not installed. */
export const NOT_FOUND = 127;

type HelperProgram = ChildProcessByStdio<null, Readable, Readable>;

/** Starts another program that never outlives this one, however this one ends. */
export function startHelper(command: string, args: string[], env: NodeJS.ProcessEnv = {}): HelperProgram {
  return spawn('setpriv', ['--pdeathsig', 'TERM', command, ...args], {
    env: { ...process.env, ...textEnvironment, ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
}
