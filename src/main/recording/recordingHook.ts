import type { CapturePreferences } from '@shared/capture/preferences';
import { withoutSecrets } from '../capture/describer';
import { type HookConfig, requireNative } from '../native';
import type { ClickHook } from './clickRecorder';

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

/** The clicks of every program while the screen is recorded, masked like those of a capture. */
export function recordingHook(stopGuideMe: () => void, settings: () => CapturePreferences): ClickHook {
  return {
    async start(onClick) {
      // There is one hook, and Guide Me listens through it too.
      stopGuideMe();
      await requireNative().startClickHook((event) => {
        const { timestamp, x, y, button } = event;
        const { element = null, window = null, url = null } = withoutSecrets(event, settings());
        onClick({ timestamp, x, y, button, element, window, url });
      }, CONFIG);
    },
    stop: async () => requireNative().stopClickHook(true),
  };
}
