/** The four global shortcuts, as accelerators such as "CommandOrControl+Alt+R"; empty switches one off. */
export interface HotkeyPreferences {
  startStop: string;
  pauseResume: string;
  captureNow: string;
  simpleCapture: string;
}

export type HotkeyName = keyof HotkeyPreferences;

export type HotkeyStatus = Record<HotkeyName, 'ok' | 'failed' | 'disabled'>;

export const defaultHotkeys: HotkeyPreferences = {
  startStop: 'CommandOrControl+Alt+R',
  pauseResume: 'CommandOrControl+Alt+P',
  captureNow: 'CommandOrControl+Alt+C',
  simpleCapture: 'CommandOrControl+Alt+S',
};
