import type { GlobalShortcut } from '@platform';
import type { HotkeyName, HotkeyPreferences, HotkeyStatus } from '@shared/capture/hotkeys';

/** In the order in which they are registered: of two that are alike, the first one works. */
const NAMES: readonly HotkeyName[] = ['startStop', 'pauseResume', 'captureNow', 'simpleCapture'];

/** The keys that work while another program is in use. */
export class Hotkeys {
  private status: HotkeyStatus = {
    startStop: 'disabled',
    pauseResume: 'disabled',
    captureNow: 'disabled',
    simpleCapture: 'disabled',
  };
  private registering: Promise<void> = Promise.resolve();

  constructor(
    private readonly shortcuts: GlobalShortcut,
    private readonly actions: Record<HotkeyName, () => unknown>,
  ) {}

  register(hotkeys: HotkeyPreferences): void {
    this.registering = this.registering.then(async () => {
      this.release();
      for (const name of NAMES) this.status[name] = await this.registerOne(name, hotkeys[name].trim());
    });
  }

  /** Until the next registration. */
  pause(): void {
    this.registering = this.registering.then(() => this.release());
  }

  /** How the last registration went. */
  async current(): Promise<HotkeyStatus> {
    await this.registering;
    return { ...this.status };
  }

  release(): void {
    this.shortcuts.unregisterAll();
  }

  private async registerOne(name: HotkeyName, accelerator: string): Promise<HotkeyStatus[HotkeyName]> {
    if (!accelerator) return 'disabled';
    try {
      return (await this.shortcuts.register(accelerator, () => this.press(name))) ? 'ok' : 'failed';
    } catch {
      return 'failed';
    }
  }

  private async press(name: HotkeyName): Promise<void> {
    try {
      await this.actions[name]();
    } catch (error) {
      console.error(`[capture] The hotkey ${name} did nothing:`, error);
    }
  }
}
