import type { ExportDocument } from '@shared/export/document';
import type { ExportOptions } from '@shared/export/options';
import type { PictureLookup } from '@shared/export/picture';
import type { PlaceholderTable } from '@shared/export/placeholderValues';
import { planScenes, type Scene, totalDuration } from '@shared/export/video/scenes';
import { SAMPLE_RATE, type Soundtrack } from '@shared/export/video/soundtrack';
import { coverContent } from '@shared/export/web/cover';
import { unlessCancelled } from '../cancelled';
import { loadImage } from '../images';
import type { EncodedSound } from './aacWorker';
import { encodeFrames, FRAME_RATE } from './encodeFrames';
import { FramePainter } from './framePainter';
import { muxMp4 } from './muxMp4';
import { recordVoiceover, type SpokenTexts, TITLE_CLIP } from './voiceover';
import { callWorker } from './workerCalls';

interface VideoInput {
  doc: ExportDocument;
  options: ExportOptions;
  image: PictureLookup;
  values: PlaceholderTable;
  spoken?: SpokenTexts;
  signal?: AbortSignal;
  onProgress?: (phase: 'voice' | 'video', done: number, total: number) => void;
}

/** Returns the bytes of an MP4. The sound is encoded in a worker while the page draws the frames. */
export async function renderVideo(input: VideoInput): Promise<Uint8Array> {
  const { doc, options, image, values, spoken = new Map(), signal, onProgress } = input;
  const { video } = options;
  const clips = await recordVoiceover(doc, video, spoken, signal, (done, total) =>
    onProgress?.('voice', done, total),
  );
  const seconds = new Map([...clips].map(([id, { length }]) => [id, length / SAMPLE_RATE]));
  const scenes = planScenes(doc, video, seconds, seconds.get(TITLE_CLIP));
  const count = Math.ceil(totalDuration(scenes) * FRAME_RATE);
  const size = { width: Math.round((video.height * 16) / 9 / 2) * 2, height: video.height };
  const cover = coverContent(doc, options.cover, values);
  const logo = cover.logo ? await loadImage(cover.logo).catch(() => null) : null;

  const painter = new FramePainter(size, { doc, options, image, cover: { ...cover, logo }, scenes });
  let worker: Worker | undefined;
  try {
    let sound: Promise<EncodedSound | null> = Promise.resolve(null);
    if (clips.size > 0) {
      worker = new Worker(new URL('./aacWorker.ts', import.meta.url), { type: 'module' });
      const buffers = [...clips.values()].map(({ buffer }) => buffer);
      sound = callWorker(worker, soundtrack(scenes, clips), buffers);
      // A failure is thrown once the frames are done.
      sound.catch(() => {});
    }
    const frames = await encodeFrames({
      size,
      count,
      paint: (t) => painter.paint(t),
      signal,
      onProgress: (done) => onProgress?.('video', done, count),
    });
    const bytes = await muxMp4(frames, await unlessCancelled(sound, signal));
    onProgress?.('video', count, count);
    return bytes;
  } finally {
    worker?.terminate();
    painter.close();
  }
}

function soundtrack(scenes: Scene[], clips: Map<string, Float32Array>): Soundtrack {
  return {
    length: Math.ceil(totalDuration(scenes) * SAMPLE_RATE),
    clips: scenes.flatMap(({ stepId = TITLE_CLIP, voiceAt }) =>
      voiceAt === undefined ? [] : [{ at: Math.round(voiceAt * SAMPLE_RATE), samples: clips.get(stepId)! }],
    ),
  };
}
