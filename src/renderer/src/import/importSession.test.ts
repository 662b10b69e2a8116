import type { AiStatus } from '@shared/ai/types';
import { draftStep } from '@shared/docimport/draft';
import { beforeEach, expect, test, vi } from 'vitest';
import { realCore } from '../../../../test/support/realCore';

const { toast, goTo, listenToVideo } = vi.hoisted(() => ({
  toast: vi.fn(),
  goTo: vi.fn(),
  listenToVideo: vi.fn(),
}));
vi.mock('@/components/dialogs', () => ({ toast }));
vi.mock('@/lib/routes', async (original) => ({ ...(await original<object>()), goTo }));
vi.mock('./listenToVideo', () => ({ listenToVideo }));

const AI = { ready: true, canTranscribe: true } as AiStatus;

beforeEach(() => void toast.mockClear());

/** A session that holds the draft of a recording. */
async function recordingImport() {
  realCore();
  const waiting = { createdAt: 'first' };
  const discard = vi.fn(async () => {});
  const { guides, steps, on } = api;
  vi.stubGlobal('api', { guides, steps, on, recording: { recovery: async () => waiting, discard } });
  const { ImportSession } = await import('./importSession');
  const onClose = vi.fn();
  const session = new ImportSession(
    { name: 'a.mp4', bytes: new Uint8Array(), fromRecording: true },
    null,
    onClose,
  );
  const draft = { title: 'a', introHtml: '', steps: [draftStep({})] };
  session.set({ phase: 'ready', found: { draft, images: [], timing: { times: [0], duration: 1 } } });
  return { session, waiting, discard, onClose };
}

test.each([
  ['first', 1],
  ['newer', 0],
])('a creation left running discards the %s recording %i times', async (createdAt, discards) => {
  const { session, waiting, discard, onClose } = await recordingImport();
  listenToVideo.mockImplementation(async () => {
    session.dispose();
    waiting.createdAt = createdAt;
    throw new Error('No key.');
  });
  await session.create(AI);
  expect(toast.mock.calls).toEqual([
    ['Couldn’t use the narration: No key. Continuing without it.', 'error'],
    ['Created “a” with 1 step'],
  ]);
  expect(discard).toHaveBeenCalledTimes(discards);
  // Either would take away the import that is open by now.
  expect([onClose.mock.calls, goTo.mock.calls]).toEqual([[], []]);
});

test('closing the dialog while it listens makes no guide and keeps the recording', async () => {
  const { session, discard } = await recordingImport();
  listenToVideo.mockImplementation(async () => {
    session.abort();
    throw new Error('Cancelled');
  });
  await session.create(AI);
  expect([await api.guides.list(), toast.mock.calls, discard.mock.calls]).toEqual([[], [], []]);
});
