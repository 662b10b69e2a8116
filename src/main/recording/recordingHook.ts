import { type HookConfig, type HookEvent, requireNative } from '../native';

/** One click as the log of a screen recording keeps it. */
type RecordedHookClick = Pick<HookEvent, 'timestamp' | 'x' | 'y' | 'button'> & {
  element: HookEvent['element'] | null;
  window: HookEvent['window'] | null;
  url: string | null;
};

export interface ClickHook {
  /** Fails when clicks cannot be watched. */
  start(onClick: (click: RecordedHookClick) => void): Promise<void>;
  stop(): Promise<void>;
}

const CONFIG: HookConfig = {
  enabled: true,
  trigger: 'click',
  triggerKey: 'Ctrl',
  rightClicks: true,
  area: 'monitor',
  captureOutsideRegion: false,
  preCapture: false,
  ignoreOwnProcess: true,
  elementTimeoutMs: 300,
  captureTyping: false,
};

/** The clicks of every program while the screen is recorded. */
export function recordingHook(stopGuideMe: () => void): ClickHook {
  return {
    async start(onClick) {
      // There is one hook, and Guide Me listens through it too.
      stopGuideMe();
      await requireNative().startClickHook(
        ({ timestamp, x, y, button, element = null, window = null, url = null }) =>
          onClick({ timestamp, x, y, button, element, window, url }),
        CONFIG,
      );
    },
    stop: async () => requireNative().stopClickHook(true),
  };
}
