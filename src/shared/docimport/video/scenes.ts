export interface SceneOptions {
  /** The share of pixels that must change. */
  threshold: number;
  /** Seconds. */
  minGap: number;
  max: number;
}

export const defaultSceneOptions: SceneOptions = { threshold: 0.02, minGap: 1, max: 60 };

export interface FrameSample {
  time: number;
  /** The grey levels of a thumbnail. */
  pixels: Uint8Array;
}

const NOISE = 24;

/** The latest time at which a video reliably has a frame, or `time` if that is earlier. */
export const withinVideo = (time: number, duration: number) => Math.max(0, Math.min(time, duration - 0.05));

export function sampleTimes(duration: number): number[] {
  const interval = duration > 900 ? 1 : duration > 300 ? 0.5 : 0.25;
  return Array.from({ length: Math.floor(duration / interval) + 1 }, (_, index) =>
    withinVideo(index * interval, duration),
  );
}

export function greyLevels(rgba: Uint8ClampedArray): Uint8Array {
  return new Uint8Array(rgba.length / 4).map(
    (_, pixel) => (3 * rgba[pixel * 4]! + 6 * rgba[pixel * 4 + 1]! + rgba[pixel * 4 + 2]!) / 10,
  );
}

function change({ pixels: a }: FrameSample, { pixels: b }: FrameSample): number {
  let changed = 0;
  for (let pixel = 0; pixel < a.length; pixel += 1) if (Math.abs(a[pixel]! - b[pixel]!) > NOISE) changed += 1;
  return changed / a.length;
}

/** One time for each lasting change of the picture, once it has come to rest. */
export function pickScenes(samples: FrameSample[], { threshold, minGap, max }: SceneOptions): number[] {
  let [kept] = samples;
  if (!kept) return [];
  const times = [kept.time];
  for (let at = 1; at < samples.length && times.length < max; at += 1) {
    if (change(kept, samples[at]!) < threshold) continue;
    while (at + 1 < samples.length && change(samples[at]!, samples[at + 1]!) >= threshold / 3) at += 1;
    const settled = samples[at]!;
    if (settled.time - kept.time < minGap || change(kept, settled) < threshold) continue;
    times.push(settled.time);
    kept = settled;
  }
  return times;
}
