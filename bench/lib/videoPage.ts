// Runs in the page: the video and GIF renderers, and their encoders alone on as many frames of the same kind.
import { buildDocument } from '@shared/export/buildDocument';
import { gifLayout } from '@shared/export/gif/layout';
import { stepShots } from '@shared/export/gif/shots';
import { defaultExportOptions as options } from '@shared/export/options';
import type { Picture } from '@shared/export/picture';
import { testGuide, testStep } from '@shared/export/testGuide';
import { planScenes, sceneAt, totalDuration } from '@shared/export/video/scenes';
import { coverContent } from '@shared/export/web/cover';
import { applyPalette, quantize } from 'gifenc';
import { drawCaption, drawPart } from '@/export/gif/drawFrames';
import { renderGif } from '@/export/gif/renderGif';
import { encoderConfig, FRAME_RATE, KEY_FRAME_EVERY, MOST_QUEUED } from '@/export/video/encodeFrames';
import { FramePainter } from '@/export/video/framePainter';
import { renderVideo } from '@/export/video/renderVideo';
import { decodePicture, Surface } from '@/export/video/surface';
import { toTwin } from '../../src/platform/bridge/twins';

const size = { width: 1920, height: 1080 };
const hotspot = { x: 0.3, y: 0.3, width: 0.05, height: 0.03 };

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
    company: '',
    date: '',
    dateTime: '',
    image: ({ id }) => ({ ...size, name: id }),
    sourceSize: () => null,
  });
  for (const step of doc.steps) step.hotspot = hotspot;
  const scenes = planScenes(doc, options.video, new Map());
  const image = ({ name }: { name: string }) => files[Number(name)]!;
  return { doc, options, files, values: {}, image, scenes, seconds: totalDuration(scenes) };
}

type Guide = Awaited<ReturnType<typeof guideOf>>;

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The title card and every frame of the first step, about 1 GB. */
async function paintAhead(guide: Guide) {
  const cover = { ...coverContent(guide.doc, options.cover, {}), logo: null };
  const painter = new FramePainter(size, { ...guide, cover });
  const frameAt = async (t: number) => {
    const canvas = await painter.paint(t);
    return canvas && new VideoFrame(canvas, { timestamp: 0 });
  };
  const card = (await frameAt(0))!;
  const { start, duration } = guide.scenes[1]!;
  const step: VideoFrame[] = [];
  for (let index = 0; index < duration * FRAME_RATE; index += 1)
    step.push((await frameAt(start + index / FRAME_RATE)) ?? step.at(-1)!);
  painter.close();
  return { card, step };
}

const animating = {
  async video(steps: number) {
    const guide = await guideOf(steps);
    let bytes = 0;
    const ms = await timed(async () => (bytes = (await renderVideo(guide)).length));
    return { ms, bytes, seconds: guide.seconds };
  },

  /** Motion costs the encoder more than stills, so every step replays the first one's real frames. */
  async bareVideo(steps: number) {
    const guide = await guideOf(steps);
    const { card, step } = await paintAhead(guide);
    const encoder = new VideoEncoder({ output() {}, error: reportError });
    const ms = await timed(async () => {
      encoder.configure(encoderConfig(size));
      for (let index = 0; index < guide.seconds * FRAME_RATE; index += 1) {
        const { scene, local } = sceneAt(guide.scenes, index / FRAME_RATE);
        const picture = scene.kind === 'step' ? step[Math.floor(local * FRAME_RATE)]! : card;
        const timestamp = Math.round((index * 1e6) / FRAME_RATE);
        const frame = new VideoFrame(picture, { timestamp, duration: Math.round(1e6 / FRAME_RATE) });
        encoder.encode(frame, { keyFrame: index % KEY_FRAME_EVERY === 0 });
        frame.close();
        if (encoder.encodeQueueSize > MOST_QUEUED)
          await new Promise((resolve) => (encoder.ondequeue = resolve));
      }
      await encoder.flush();
    });
    for (const open of [encoder, card, ...step]) open.close();
    return ms;
  },

  async gif(steps: number) {
    const guide = await guideOf(steps);
    let seconds = 0;
    const ms = await timed(() => renderGif({ ...guide, onMetadata: (length) => (seconds = length) }));
    return { ms, seconds };
  },

  /** Quantises the first step's real frames for every step; decoding the pictures is timed apart. */
  async bareGif(steps: number) {
    const { files } = await guideOf(steps);
    const layout = gifLayout(files, options.gif);
    const surface = new Surface(layout, options);
    const picture = await decodePicture(files[0]!);
    const frames = stepShots(hotspot, size, layout.width / layout.pictureHeight, options.gif).map(
      ({ part }) => {
        drawPart(surface, layout, picture, part);
        drawCaption(surface, layout, '1', 'Open the customer');
        return surface.context.getImageData(0, 0, layout.width, layout.height).data;
      },
    );
    const quantising = await timed(async () => {
      for (let index = 0; index <= frames.length * steps; index += 1) {
        const pixels = frames[index % frames.length]!;
        applyPalette(pixels, quantize(pixels, 256, { format: 'rgb444' }), 'rgb444');
      }
    });
    const decoding = await timed(async () => {
      for (const file of files) (await decodePicture(file)).close();
    });
    return { quantising, decoding };
  },
};

export type Animating = typeof animating;
Object.assign(globalThis, { animating });
