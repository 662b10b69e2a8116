export type VideoExtension = 'mp4' | 'webm';

/** A recording that an earlier run left unfinished on disk. */
export interface RecordingRecovery {
  bytes: number;
  extension: VideoExtension;
  createdAt: string;
}

export interface RecordingPreview {
  url: string;
  bytes: number;
  extension: VideoExtension;
  recovered?: true;
}

/** A screen or window that can be recorded. */
export interface RecordingSource {
  id: string;
  name: string;
  kind: 'screen' | 'window';
  /** An image data address. */
  thumbnail: string;
}

export type RecordingMoment = 'start' | 'pause' | 'resume' | 'stop';

/** One click on the video. Places are shares (0 to 1) of the recorded frame. */
export interface RecordedClick {
  /** Seconds into the video, pauses left out. */
  t: number;
  fx: number;
  fy: number;
  button: 'left' | 'right';
  app?: string;
  window?: string;
  url?: string;
  element?: {
    name: string;
    controlType: string;
    bounds: { fx: number; fy: number; fw: number; fh: number } | null;
    isInPage?: boolean;
  };
}

export interface ClickLog {
  /** Seconds of video, pauses left out. */
  duration: number;
  clicks: RecordedClick[];
}

export const DEFAULT_VIDEO_NAME = 'Screen recording';
export const LONGEST_VIDEO_NAME = 100;
