import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { alias } from '../../vite.config';

const root = fileURLToPath(new URL('../..', import.meta.url));

/** Builds a TypeScript file as the core is built, for a process of its own; answers the script's path. */
export async function buildProgram(entry: string): Promise<string> {
  // Inside the project, so that the program finds the installed packages.
  const outDir = join(root, 'out/programs', basename(entry, '.ts'));
  await build({
    configFile: false,
    root,
    logLevel: 'error',
    resolve: { alias },
    build: {
      ssr: entry,
      outDir,
      target: 'node20',
      rollupOptions: { output: { entryFileNames: 'index.js' } },
    },
  });
  return join(outDir, 'index.js');
}

/** A built program while it runs. */
export class Program {
  /** What it has written so far. */
  lines: string[] = [];
  /** Once it has ended, and with it every program that it started. */
  readonly ended: Promise<unknown>;
  private readonly child: ChildProcess;

  constructor(script: string, ...args: string[]) {
    this.child = spawn(process.execPath, [script, ...args], { stdio: ['ignore', 'pipe', 'inherit'] });
    let text = '';
    this.child.stdout?.setEncoding('utf8').on('data', (chunk) => {
      text += chunk;
      this.lines = text.split('\n').slice(0, -1);
    });
    this.ended = once(this.child, 'close');
  }

  kill(): void {
    this.child.kill('SIGKILL');
  }
}
