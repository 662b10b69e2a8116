import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { eventually } from '../../../test/support/eventually';
import { buildProgram, Program } from '../../../test/support/program';

const top = mkdtempSync(join(tmpdir(), 'dovra-lock-'));
const folder = join(top, 'a folder with a long name'.repeat(8));

afterAll(() => rmSync(top, { recursive: true }));

test('of many starts at once one runs, and hears of all the others; a killed one leaves no lock', async () => {
  mkdirSync(folder);
  const script = await buildProgram('test/programs/holdLock.ts');
  const starts = Array.from(
    { length: 6 },
    (_, index) => new Program(script, folder, `guide ${index}\n.dovra`),
  );
  const holders = () => starts.filter(({ lines }) => lines.includes('held'));
  await eventually(() => {
    expect(starts.every(({ lines }) => lines.length > 0)).toBe(true);
    expect(holders()[0]?.lines).toHaveLength(6);
  });
  const [holder] = holders();
  expect(holders()).toHaveLength(1);
  const heard = holder!.lines.slice(1).map((line) => JSON.parse(line));
  const others = starts.flatMap((start, index) => (start === holder ? [] : [`guide ${index}\n.dovra`]));
  expect(heard.map(({ args }) => args[0]).sort()).toEqual(others);
  expect(heard[0].workingDirectory).toBe(process.cwd());

  holder!.kill();
  await holder!.ended;
  const next = new Program(script, folder);
  await eventually(() => expect(next.lines).toEqual(['held']));
  next.kill();
});
