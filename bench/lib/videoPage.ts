// Runs in the page: the video and GIF renderers, and their encoders alone on as many frames.
import { buildDocument } from '@shared/export/buildDocument';
import { defaultExportOptions as options } from '@shared/export/options';
import type { Picture } from '@shared/export/picture';
import { testGuide, testStep } from '@shared/export/testGuide';
import { planScenes, totalDuration } from '@shared/export/video/scenes';
import { applyPalette, quantize } from 'gifenc';
import { renderGif } from '@/export/gif/renderGif';
import { encodeFrames, FRAME_RATE } from '@/export/video/encodeFrames';
import { renderVideo } from '@/export/video/renderVideo';
import { decodePicture, Surface } from '@/export/video/surface';
import { toTwin } from '../../src/platform/bridge/twins';

const size = { width: 1920, height: 1080 };

async function guideOf(count: number) {
  const files: Picture[] = [];
  for (let index = 0; index < count; index += 1) {
    const bytes = new Uint8Array(await (await fetch(toTwin(`vl-img://files/${index}.png`))).arrayBuffer());
    files.push({ ...size, bytes, mime: 'image/png' });
  }
  const doc = buildDocument({
    guide: testGuide(),
    steps: files.map((_, index) => testStep({ id: `${index}`, title: 'Open the customer' })),
    globalPlaceholders: [],
    date: '',
    dateTime: '',
    image: ({ id }) => ({ ...size, name: id }),
    sourceSize: () => null,
  });
  for (const step of doc.steps) step.hotspot = { x: 0.3, y: 0.3, width: 0.05, height: 0.03 };
  return { doc, options, files, values: {}, image: ({ name }: { name: string }) => files[Number(name)]! };
}

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

const animating = {
  async video(steps: number) {
    const guide = await guideOf(steps);
    const seconds = totalDuration(planScenes(guide.doc, options.video, new Map()));
    return { ms: await timed(() => renderVideo(guide)), seconds };
  },

  /** Each screenshot as a still, for its share of the time. */
  async bareVideo(steps: number, seconds: number) {
    const { files } = await guideOf(steps);
    const { canvas, context } = new Surface(size, options);
    let shown: Picture | undefined;
    const paint = async (t: number) => {
      const file = files[Math.floor((t / seconds) * steps)]!;
      if (file === shown) return null;
      shown = file;
      context.drawImage(await decodePicture(file), 0, 0);
      return canvas;
    };
    return timed(() => encodeFrames({ size, count: Math.ceil(seconds * FRAME_RATE), paint }));
  },

  async gif(steps: number) {
    const guide = await guideOf(steps);
    let seconds = 0;
    const ms = await timed(() => renderGif({ ...guide, onMetadata: (length) => (seconds = length) }));
    const { context } = new Surface({ width: 800, height: 522 }, options);
    context.drawImage(await decodePicture(guide.files[0]!), 0, 0, 800, 522);
    const { data } = context.getImageData(0, 0, 800, 522);
    const bare = await timed(async () => {
      for (let frame = 0; frame <= 5 * steps; frame += 1)
        applyPalette(data, quantize(data, 256, { format: 'rgb444' }), 'rgb444');
    });
    return { ms, bare, seconds };
  },
};

export type Animating = typeof animating;
Object.assign(globalThis, { animating });
