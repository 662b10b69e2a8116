import type { HotkeyPreferences } from '@shared/capture/hotkeys';
import type { CapturePreferences } from '@shared/capture/preferences';
import { formatAccelerator } from '@/lib/hotkeyRecorder';

type Trigger = Pick<CapturePreferences, 'trigger' | 'triggerKey'>;

/** When a click takes a screenshot. */
export function triggerSummary({ trigger, triggerKey }: Trigger): string {
  if (trigger === 'click-with-key') return `Clicks while holding ${triggerKey} take a screenshot.`;
  if (trigger === 'click-unless-key')
    return `Every click takes a screenshot, except while holding ${triggerKey}.`;
  if (trigger === 'hotkey-only') return 'Clicks are ignored; use the capture hotkey.';
  return 'Every click takes a screenshot.';
}

/** The hotkeys that rule a running capture, without those that are switched off. */
export function hotkeyHints(hotkeys: HotkeyPreferences): string {
  const uses: [hotkey: string, use: string][] = [
    [hotkeys.pauseResume, 'pause'],
    [hotkeys.captureNow, 'capture now'],
    [hotkeys.startStop, 'finish'],
  ];
  return uses
    .filter(([hotkey]) => hotkey.trim())
    .map(([hotkey, use]) => `${formatAccelerator(hotkey)} ${use}`)
    .join(' · ');
}
