import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { alias } from '../../../vite.config';
import { checkLibraryFile } from './check';
import { openDatabase } from './database';
import { GuideRepo } from './guides';
import { migrate } from './migrations';
import { StepRepo } from './steps';
import { testFolder } from './testLibrary';

const STEPS = 30;

/** Kills a writing process once it has told of this many copies, and answers all it told of. */
async function copiesBeforeKill(file: string, guideId: string, count: number): Promise<string[]> {
  const config = { configFile: false, resolve: { alias }, logLevel: 'error' };
  const script = `
    import { runnerImport } from 'vite';
    const { module } = await runnerImport(${JSON.stringify(join(import.meta.dirname, 'testCrashWriter.ts'))}, ${JSON.stringify(config)});
    module.copyUntilKilled(${JSON.stringify(file)}, ${JSON.stringify(guideId)});`;
  const writer = spawn(process.execPath, ['--input-type=module', '-e', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let output = '';
  writer.stdout.on('data', (text) => {
    output += text;
    if (output.split('\n').length > count) writer.kill('SIGKILL');
  });
  const [, signal] = await once(writer, 'close');
  expect(signal).toBe('SIGKILL');
  return output.split('\n').slice(0, -1);
}

it('keeps every answered change, whole, when the app is killed while it writes', async () => {
  const file = join(testFolder(), 'dovra.db');
  const first = openDatabase(file);
  migrate(first);
  const guide = new GuideRepo(first).create();
  const steps = new StepRepo(first);
  for (let i = 0; i < STEPS; i++) steps.create(guide.id, { title: `Step ${i}` });
  first.close();

  const answered = [guide.id];
  for (const count of [1, 40, 75, 110]) {
    answered.push(...(await copiesBeforeKill(file, guide.id, count)));
    expect(checkLibraryFile(file)).toBeNull();
    const db = openDatabase(file);
    const guides = new GuideRepo(db).list();
    db.close();
    expect(new Set(guides.map((kept) => kept.stepCount))).toEqual(new Set([STEPS]));
    expect(guides.map((kept) => kept.id)).toEqual(expect.arrayContaining(answered));
  }
});
