import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../db/testLibrary';
import { RecordingDraft } from './recordingDraft';
import { recordingResponse } from './recordingResponse';
import { type Splice, segmentIndex } from './segmentIndex';

function answer(content: string, range: string, splice?: Splice): Response {
  const path = join(testFolder(), 'recording.mp4');
  writeFileSync(path, content);
  return recordingResponse(
    path,
    new Request('vl-recording://preview/1', { headers: { Range: range } }),
    splice,
  );
}

test.each([
  ['', 200, null, 1000],
  ['bytes=0-0', 206, 'bytes 0-0/1000', 1],
  ['bytes=-100', 206, 'bytes 900-999/1000', 100],
  ['bytes=900-', 206, 'bytes 900-999/1000', 100],
  ['bytes=-5000', 206, 'bytes 0-999/1000', 1000],
  ['bytes=0-99999', 206, 'bytes 0-999/1000', 1000],
  ...['5-2', '-0', '1000-', '-', '0-1,3-4', `0-${2 ** 53}`].map(
    (bad) => [`bytes=${bad}`, 416, 'bytes */1000', 0] as const,
  ),
] as const)('range "%s" is answered with %i', async (range, status, contentRange, length) => {
  const response = answer('x'.repeat(1000), range);
  expect([response.status, response.headers.get('Content-Range')]).toEqual([status, contentRange]);
  expect(await response.text()).toHaveLength(length);
});

test('every range of a spliced file has the right bytes', async () => {
  const served = 'abXYcd';
  for (let from = 0; from < served.length; from++)
    for (let to = from; to < served.length; to++) {
      const response = answer('abcd-', `bytes=${from}-${to}`, { at: 2, bytes: Buffer.from('XY'), end: 4 });
      expect(await response.text()).toBe(served.slice(from, to + 1));
    }
});

test('a torn video is recovered up to its last whole fragment, and served with an index', async () => {
  const folder = testFolder();
  const make =
    '-v error -f lavfi -i testsrc=d=4:s=64x64:r=10 -g 10 -movflags frag_keyframe+empty_moov+default_base_moof';
  const video = execFileSync('ffmpeg', [...make.split(' '), '-bf', '0', '-f', 'mp4', '-']);
  const lastFragment = video.lastIndexOf('moof') - 4;
  const draft = new RecordingDraft(folder);
  draft.begin('video/mp4');
  draft.append(video.subarray(0, lastFragment + 300));
  draft.preserve();

  expect(draft.recover('url').bytes).toBe(lastFragment);
  expect(readFileSync(draft.path).equals(video.subarray(0, lastFragment))).toBe(true);

  const index = segmentIndex(draft.path)!;
  const served = join(folder, 'served.mp4');
  const response = recordingResponse(draft.path, new Request('vl-recording://preview/1'), index);
  writeFileSync(served, Buffer.from(await response.arrayBuffer()));
  const probe = '-v error -count_frames -show_entries stream=duration,nb_read_frames -of csv=p=0';
  expect(String(execFileSync('ffprobe', [...probe.split(' '), served])).trim()).toBe('3.000000,30');
});
