import { execFile, spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { promisify } from 'node:util';
import { beforeAll, expect, test } from 'vitest';
import { Desktop } from '../../../test/e2e/desktop';
import { clipboard } from './clipboard';

const run = promisify(execFile);
const picture = randomBytes(3_000_000);

beforeAll(() => Desktop.start());

/** What another program gets when it pastes. */
async function paste(target: string): Promise<Buffer> {
  const args = ['-selection', 'clipboard', '-o', '-t', target];
  const { stdout } = await run('xclip', args, { encoding: 'buffer', maxBuffer: 2 * picture.length });
  return stdout;
}

async function copyElsewhere(type: string, content: Buffer | string): Promise<void> {
  const program = spawn('xclip', ['-selection', 'clipboard', '-t', type]);
  program.stdin.end(content);
  await once(program, 'exit');
}

test('other programs choose between the forms of one content', async () => {
  await clipboard.write({ 'text/html': '<b>Größe</b>', 'text/plain': 'Größe' });
  expect((await paste('text/html')).toString()).toMatch(/charset=utf-8.*<b>Größe<\/b>$/);
  expect((await paste('UTF8_STRING')).toString()).toBe('Größe');

  await clipboard.write({ 'image/png': picture });
  expect((await paste('image/png')).equals(picture)).toBe(true);
  await expect(paste('UTF8_STRING')).rejects.toThrow();
});

test('reads what another program copied', async () => {
  await copyElsewhere('image/png', picture);
  await expect.poll(async () => (await clipboard.read())[0]?.types).toEqual(['image/png']);
  const [item] = await clipboard.read();
  expect(picture.equals(await item!.getType('image/png'))).toBe(true);

  await copyElsewhere('UTF8_STRING', 'Größe');
  await expect.poll(async () => (await clipboard.read())[0]?.types).toEqual(['text/plain']);
  const [text] = await clipboard.read();
  expect(Buffer.from(await text!.getType('text/plain')).toString()).toBe('Größe');
});
