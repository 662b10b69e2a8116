import type { ImportedDocument, ImportedImage, VideoTiming } from '@shared/docimport/document';
import {
  defaultSceneOptions,
  type FrameSample,
  greyLevels,
  pickScenes,
  type SceneOptions,
  sampleTimes,
  withinVideo,
} from '@shared/docimport/video/scenes';
import { blobOf, newContext, pngBytes } from './pictures';
import { inTurn, type OnProgress } from './progress';

const THUMBNAIL_WIDTH = 64;
const MAX_WIDTH = 1920;
const FRAME_WAIT_MS = 200;
/** The frame that all others are compared with is worth more patience. */
const FIRST_FRAME_WAIT_MS = 3000;
const FAR_BEYOND_THE_END = 10_000_000;

const unplayable = () => new Error('This video can’t be played. Try MP4 (H.264) or WebM.');

function once(video: HTMLVideoElement, event: string): Promise<void> {
  const listening = new AbortController();
  return new Promise<void>((resolve, reject) => {
    // After an error between two seeks, no further event comes.
    if (video.error) reject(unplayable());
    video.addEventListener(event, () => resolve(), { signal: listening.signal });
    video.addEventListener('error', () => reject(unplayable()), { signal: listening.signal });
  }).finally(() => listening.abort());
}

function seek(video: HTMLVideoElement, time: number): Promise<void> {
  video.currentTime = time;
  return once(video, 'seeked');
}

/** On a busy machine an event can come while the frame before, or none, is what would be drawn. */
async function frameAfter(video: HTMLVideoElement, act: () => Promise<void>, patience: number) {
  const shown = new Promise((resolve) => video.requestVideoFrameCallback(resolve));
  await act();
  // A hidden window presents no frames.
  await Promise.race([shown, new Promise((resolve) => setTimeout(resolve, patience))]);
}

async function load(video: HTMLVideoElement, address: string): Promise<void> {
  const open = async () => {
    Object.assign(video, { muted: true, preload: 'auto', src: address });
    await once(video, 'loadedmetadata');
    if (!video.videoWidth) throw unplayable();
  };
  await frameAfter(video, open, FIRST_FRAME_WAIT_MS);
  // A file that was written as a stream tells its duration only at its end.
  if (!Number.isFinite(video.duration)) {
    await seek(video, FAR_BEYOND_THE_END);
    await frameAfter(video, () => seek(video, 0), FIRST_FRAME_WAIT_MS);
  }
  if (!Number.isFinite(video.duration) || video.duration <= 0) throw unplayable();
}

function sampler(video: HTMLVideoElement): (time: number) => Promise<FrameSample> {
  const context = newContext(
    THUMBNAIL_WIDTH,
    Math.max(8, (THUMBNAIL_WIDTH * video.videoHeight) / video.videoWidth),
  );
  const { width, height } = context.canvas;
  return async (time) => {
    await seek(video, time);
    context.drawImage(video, 0, 0, width, height);
    return { time, pixels: greyLevels(context.getImageData(0, 0, width, height).data) };
  };
}

async function screenshot(video: HTMLVideoElement, time: number): Promise<ImportedImage> {
  await frameAfter(video, () => seek(video, time), FRAME_WAIT_MS);
  // Measured per frame: a recorded window can change its size.
  const scale = Math.min(1, MAX_WIDTH / video.videoWidth);
  const context = newContext(video.videoWidth * scale, video.videoHeight * scale);
  const { width, height } = context.canvas;
  context.drawImage(video, 0, 0, width, height);
  return { bytes: await pngBytes(context.canvas), mime: 'image/png', width, height };
}

/** Takes screenshots at the times `at`, or else wherever the scene changes. */
export async function readVideo(
  bytes: Uint8Array,
  mime: string | undefined,
  options: SceneOptions = defaultSceneOptions,
  onProgress: OnProgress,
  signal?: AbortSignal,
  at?: number[],
): Promise<ImportedDocument & { video: VideoTiming }> {
  const each = inTurn(onProgress, signal);
  const video = document.createElement('video');
  const address = URL.createObjectURL(blobOf(bytes, mime || 'video/mp4'));
  try {
    await load(video, address);
    const { duration } = video;
    const times =
      at?.map((time) => withinVideo(time, duration)) ??
      pickScenes(await each('Watching the recording', sampleTimes(duration), sampler(video)), options);
    const images = await each('Taking screenshots', times, (time) => screenshot(video, time));
    const blocks = images.map((_, image) => ({ kind: 'image', image }) as const);
    return { title: '', blocks, images, video: { times, duration } };
  } finally {
    // Releases the decoder.
    video.removeAttribute('src');
    video.load();
    URL.revokeObjectURL(address);
  }
}
