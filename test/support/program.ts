import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { alias } from '../../vite.config';

const root = fileURLToPath(new URL('../..', import.meta.url));

/** Builds a TypeScript file as the core is built, for a process of its own; answers the script's path. */
export async function buildProgram(entry: string): Promise<string> {
  // Inside the project, so that the program finds the installed packages.
  const outDir = mkdtempSync(join(root, 'node_modules', '.program-'));
  await build({
    configFile: false,
    root,
    logLevel: 'error',
    resolve: { alias },
    build: {
      ssr: entry,
      outDir,
      target: 'node20',
      minify: false,
      rollupOptions: { output: { entryFileNames: 'program.js' } },
    },
  });
  return join(outDir, 'program.js');
}
