import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Desktop } from '../../test/e2e/desktop';
import { buildProgram, Program } from '../../test/support/program';

test('a quit can be put off and refused, tells everyone in order, and the next run starts after it', async () => {
  const desktop = await Desktop.start();
  const script = await buildProgram('test/programs/quitAndRestart.ts');
  const program = new Program(script, join(desktop.folder, 'user-data'));
  await program.ended;
  expect(program.lines).toEqual([
    'started',
    'before-quit',
    'before-quit',
    'quit-cancelled',
    'before-quit',
    'first will-quit',
    'second will-quit',
    'restarted',
    'before-quit',
    'before-quit',
    'quit-cancelled',
    'before-quit',
    'first will-quit',
    'second will-quit',
  ]);
});
