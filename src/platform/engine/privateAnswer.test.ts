import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { protocol } from '../protocol';
import { answerPrivate } from './privateAnswer';

const SIZE = 10 << 20;
const PIECE = 4 << 20;

test('a long film is served piece by piece', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'film-'));
  const path = join(folder, 'film.webm');
  writeFileSync(path, Buffer.alloc(SIZE, 'x'));
  const ask = async (headers: Record<string, string>, method = 'GET') => {
    const film = (request: Request) => protocol.fetchFile(path, request);
    const answer = await answerPrivate(film, new URL('film://preview/1'), { method, headers });
    const told = new Headers([...answer.headers!]);
    return [answer.status, told.get('Content-Range'), told.get('Content-Length'), answer.body!.length];
  };
  expect(await ask({ Range: 'bytes=5-' })).toEqual([
    206,
    `bytes 5-${PIECE + 4}/${SIZE}`,
    String(PIECE),
    PIECE,
  ]);
  expect(await ask({ Range: 'bytes=-10' })).toEqual([
    206,
    `bytes ${SIZE - 10}-${SIZE - 1}/${SIZE}`,
    '10',
    10,
  ]);
  expect(await ask({ Range: `bytes=${SIZE}-` })).toEqual([416, `bytes */${SIZE}`, null, 0]);
  expect(await ask({}, 'HEAD')).toEqual([200, null, String(SIZE), 0]);
  rmSync(folder, { recursive: true });
});
