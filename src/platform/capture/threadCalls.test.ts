import { Worker } from 'node:worker_threads';
import { expect, it } from 'vitest';
import { ThreadCalls } from './threadCalls';

/** Answers each call with the names of all that it has heard. */
const SCRIPT = `
  const { parentPort } = require('node:worker_threads');
  const heard = [];
  parentPort.on('message', ({ id, name }) => {
    if (name === 'crash') throw new Error('out of memory');
    if (name === 'exit') process.exit();
    heard.push(name);
    parentPort.postMessage({ kind: 'value', id, value: heard });
  });`;

it.each([
  ['crash', 'out of memory'],
  ['exit', 'The capture module ended'],
] as const)(
  'after its %s a thread fails its calls, and is started and prepared anew',
  async (end, message) => {
    const calls: ThreadCalls<Record<'prepare' | 'ask' | typeof end, () => string[]>> = new ThreadCalls(
      () => new Worker(SCRIPT, { eval: true }),
      () => void calls.call('prepare'),
    );
    await calls.call('ask');
    await expect(calls.call(end)).rejects.toThrow(message);
    expect(await calls.call('ask')).toEqual(['prepare', 'ask']);
  },
);
