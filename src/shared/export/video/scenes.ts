import type { ExportStep } from '../document';
import type { VideoOptions } from '../options';
import { easeInOut } from './easing';
import { type Motion, motionOf } from './motion';

// All times are in seconds.
export const FADE = 0.4;
/** A step shows its whole screenshot this long before the camera moves. */
export const LEAD_IN = 0.5;
const VOICE_DELAY = 0.5;
const MIN_HOLD = 1.2;

export interface Scene {
  kind: 'title' | 'step' | 'text' | 'end';
  stepId?: string;
  start: number;
  duration: number;
  /** When its voice clip starts, counted from the beginning of the video. */
  voiceAt?: number;
}

/** The shortest step that can zoom in, rest and zoom out. */
export function minZoomStep({ move, out }: Motion): number {
  return LEAD_IN + move + MIN_HOLD + out + FADE;
}

/** `voice` holds the clip lengths by step id, `voiceTitle` that of the title's clip. */
export function planScenes(
  doc: { steps: Pick<ExportStep, 'id' | 'image' | 'hotspot'>[] },
  video: VideoOptions,
  voice: ReadonlyMap<string, number>,
  voiceTitle?: number,
): Scene[] {
  const scenes: Scene[] = [];
  let start = 0;
  const add = (scene: Pick<Scene, 'kind' | 'stepId'>, least: number, clip = 0, pause = 0) => {
    const duration = Math.max(least, clip && clip + VOICE_DELAY + pause);
    scenes.push({ ...scene, start, duration, ...(clip > 0 && { voiceAt: start + VOICE_DELAY }) });
    start += duration;
  };
  add({ kind: 'title' }, 3, voiceTitle, 0.8);
  for (const { id, image, hotspot } of doc.steps) {
    const base = image ? Math.max(2, video.secondsPerStep) : Math.max(2.5, video.secondsPerStep - 0.5);
    const zooming = image && video.zoom && hotspot ? minZoomStep(motionOf(video)) : 0;
    add({ kind: image ? 'step' : 'text', stepId: id }, Math.max(base, zooming), voice.get(id), 0.9);
  }
  add({ kind: 'end' }, 2.5);
  return scenes;
}

export function totalDuration(scenes: readonly Scene[]): number {
  return scenes.reduce((sum, { duration }) => sum + duration, 0);
}

interface Moment {
  scene: Scene;
  /** Time since the scene began. */
  local: number;
  /** Set during a cross-fade. */
  next?: { scene: Scene; opacity: number };
}

export function sceneAt(scenes: readonly Scene[], t: number): Moment {
  const found = scenes.findIndex(({ start, duration }) => start + duration > t);
  const index = found < 0 ? scenes.length - 1 : found;
  const scene = scenes[index]!;
  const next = scenes[index + 1];
  const local = t - scene.start;
  const left = scene.duration - local;
  if (!next || left >= FADE) return { scene, local };
  return { scene, local, next: { scene: next, opacity: easeInOut(1 - left / FADE) } };
}
