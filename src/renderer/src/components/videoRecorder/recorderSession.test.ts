import { expect, test, vi } from 'vitest';
import { RecorderSession } from './recorderSession';

async function openRecorder(operations: object) {
  const discard = vi.fn(async () => {});
  vi.stubGlobal('api', {
    recording: { recovery: async () => null, sources: async () => [], discard, ...operations },
  });
  vi.stubGlobal('MediaRecorder', { isTypeSupported: () => true });
  vi.stubGlobal('navigator', {
    mediaDevices: { getDisplayMedia: () => Promise.reject(new Error('No screen')) },
  });
  const closed = vi.fn();
  const session = new RecorderSession(closed);
  await session.open();
  return { session, discard, closed };
}

test.each([
  {
    error: 'Save or discard first',
    prepare: () => Promise.reject(new Error('Save or discard first')),
    discards: 0,
  },
  { error: 'No screen', prepare: async () => {}, discards: 1 },
])(
  'a start that fails with "$error" discards only a draft of its own',
  async ({ error, prepare, discards }) => {
    const { session, discard, closed } = await openRecorder({ prepare });
    session.set({ selected: 'screen:1:0' });
    await session.start();
    expect(session.store.getState()).toMatchObject({ phase: 'choose', error });
    await session.close();
    expect(closed).toHaveBeenCalled();
    expect(discard).toHaveBeenCalledTimes(discards);
  },
);

test('a recording is handed on under a usable name, without an empty click log, and its draft stays', async () => {
  const bytes = new Uint8Array(3);
  const { session, discard } = await openRecorder({
    bytes: async () => bytes,
    clicks: async () => ({ duration: 1, clicks: [] }),
  });
  session.set({ name: '  ', preview: { url: '', bytes: 3, extension: 'mp4' } });
  const openImport = vi.fn();
  await session.makeGuide(openImport);
  expect(openImport).toHaveBeenCalledWith({
    name: 'Screen recording.mp4',
    bytes,
    mime: 'video/mp4',
    fromRecording: true,
  });
  expect(discard).not.toHaveBeenCalled();
});
