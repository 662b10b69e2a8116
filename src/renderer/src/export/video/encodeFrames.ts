import type { Size } from '@shared/geometry';
import { EncodedPacket } from 'mediabunny';
import { stopIfCancelled, unlessCancelled } from '../cancelled';
import { frameCopier } from './frameCopier';

export const FRAME_RATE = 30;
export const KEY_FRAME_EVERY = 60;
const REPORT_EVERY = 15;
export const MOST_QUEUED = 6;

export interface EncodedFrames {
  packets: EncodedPacket[];
  meta?: EncodedVideoChunkMetadata;
}

interface FrameRun {
  size: Size;
  count: number;
  /** The frame at `t` seconds, or null to repeat the one before. */
  paint(t: number): Promise<OffscreenCanvas | null>;
  signal?: AbortSignal;
  onProgress?: (done: number) => void;
}

export function encoderConfig(size: Size): VideoEncoderConfig {
  const fullHd = size.height >= 1080;
  return {
    ...size,
    codec: fullHd ? 'avc1.640028' : 'avc1.64001f',
    bitrate: fullHd ? 6_000_000 : 3_500_000,
    framerate: FRAME_RATE,
    avc: { format: 'avc' },
  };
}

/** Encodes the frames as H.264. */
export async function encodeFrames({ size, count, paint, signal, onProgress }: FrameRun) {
  const encoded: EncodedFrames = { packets: [] };
  let failure: Error | null = null;
  let wake = () => {};
  const encoder = new VideoEncoder({
    output(chunk, meta) {
      encoded.packets.push(EncodedPacket.fromEncodedChunk(chunk));
      encoded.meta ??= meta;
    },
    error(error) {
      failure = error;
      wake();
    },
  });
  encoder.ondequeue = () => wake();
  const copy = frameCopier();
  let picture: VideoFrame | null = null;
  try {
    encoder.configure(encoderConfig(size));
    for (let index = 0; index < count; index += 1) {
      const canvas = await paint(index / FRAME_RATE);
      if (canvas) {
        picture?.close();
        picture = await copy(canvas);
      }
      stopIfCancelled(signal);
      if (failure) throw failure;
      const frame = new VideoFrame(picture!, {
        timestamp: Math.round((index * 1e6) / FRAME_RATE),
        duration: Math.round(1e6 / FRAME_RATE),
      });
      encoder.encode(frame, { keyFrame: index % KEY_FRAME_EVERY === 0 });
      frame.close();
      if (index % REPORT_EVERY === 0) onProgress?.(index);
      if (encoder.encodeQueueSize > MOST_QUEUED) await new Promise<void>((resolve) => (wake = resolve));
      else await nextTask();
    }
    if (failure) throw failure;
    await unlessCancelled(encoder.flush(), signal);
    return encoded;
  } finally {
    picture?.close();
    if (encoder.state !== 'closed') encoder.close();
  }
}

/** Lets the page handle input. A timer would be throttled while the window is hidden. */
function nextTask(): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
