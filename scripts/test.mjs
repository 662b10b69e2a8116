// Runs every check on a fresh machine too; with arguments, only the tests they name: npm test -- src/shared
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { fileURLToPath } from 'node:url';
import { buildIfOutdated } from './lib/build.mjs';
import { install } from './lib/packages.mjs';
import { tools } from './lib/tools.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const named = process.argv.slice(2);

install([tools.forRunning, tools.forVirtualDisplay, tools.forTesting]);

/** Runs beside others, so it speaks only when it has something to say. */
function check(command, ...args) {
  return new Promise((resolve) => {
    const program = spawn('npx', [command, ...args], { cwd: root, stdio: ['ignore', 'pipe', 'pipe'] });
    let output = '';
    for (const stream of [program.stdout, program.stderr])
      stream.setEncoding('utf8').on('data', (text) => {
        output += text;
      });
    program.on('close', (code) => {
      console.log(code === 0 ? `✓ ${command}` : `✗ ${command}\n${output}`);
      resolve(code === 0);
    });
  });
}

const checks = named.length > 0 ? [] : [check('biome', 'check', '.'), check('tsc')];
buildIfOutdated();
const tests = spawn('npx', ['vitest', 'run', ...named], {
  cwd: root,
  stdio: ['ignore', 'inherit', 'inherit'],
});
const [failure] = await once(tests, 'exit');
const passed = await Promise.all(checks);
process.exit(failure === 0 && passed.every(Boolean) ? 0 : 1);
