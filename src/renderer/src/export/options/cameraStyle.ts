import type { VideoOptions } from '@shared/export/options';
import { motionOf } from '@shared/export/video/motion';

/** What choosing a style changes. */
export const CAMERA_STYLES = {
  still: { zoom: false },
  gentle: { zoom: true, zoomAmount: 1.4, zoomSeconds: 2.4 },
  focused: { zoom: true, zoomAmount: 2, zoomSeconds: 1.6 },
  custom: {},
} satisfies Record<string, Partial<VideoOptions>>;

export type CameraStyle = keyof typeof CAMERA_STYLES;

export function cameraStyle(video: VideoOptions): CameraStyle {
  if (!video.zoom) return 'still';
  const { amount, move } = motionOf(video);
  const matches = (style: 'gentle' | 'focused') =>
    CAMERA_STYLES[style].zoomAmount === amount && CAMERA_STYLES[style].zoomSeconds === move;
  return (['gentle', 'focused'] as const).find(matches) ?? 'custom';
}
