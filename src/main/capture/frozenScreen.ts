import type { PhysicalRect } from '@shared/geometry';
import sharp from 'sharp';
import type { NativeModule } from '../native';
import type { SettingsStore } from '../settings';
import type { MainWindow } from './mainWindow';
import type { FrozenMonitor, RegionPicker } from './regionPicker';

/** Takes a picture of the monitor under the cursor, from which the person may choose a part. */
export class FrozenScreen {
  constructor(
    private readonly native: () => NativeModule,
    private readonly settings: SettingsStore,
    private readonly main: MainWindow,
    private readonly picker: RegionPicker,
  ) {}

  /** The region for a capture, remembered for the next time; null when cancelled. Leaves the main window away. */
  async pickRegion(): Promise<PhysicalRect | null> {
    const monitor = await this.freeze();
    const chosen = await this.picker.choose(monitor, 'select', this.settings.get().capture.lastRegion);
    if (!chosen) return null;
    const region = { ...chosen, x: chosen.x + monitor.bounds.x, y: chosen.y + monitor.bounds.y };
    this.settings.update({ capture: { lastRegion: region } });
    return region;
  }

  /** One screenshot as PNG bytes; null when cancelled. Leaves the main window away. */
  async takeImage(): Promise<Uint8Array | null> {
    const monitor = await this.freeze();
    if (!this.settings.get().capture.simpleCaptureConfirm) return monitor.picture;
    const chosen = await this.picker.choose(monitor, 'simple', null);
    if (!chosen) return null;
    const { x: left, y: top, width, height } = chosen;
    return sharp(await monitor.picture)
      .extract({ left, top, width, height })
      .png()
      .toBuffer();
  }

  private async freeze(): Promise<FrozenMonitor> {
    const native = this.native();
    const { bounds } = await native.monitorFromPoint(await native.cursorPosition());
    const picture = this.main
      .hideMain()
      .then(() => native.captureRect(bounds))
      .then(({ png }) => png);
    // The picker may refuse before it waits for the picture.
    picture.catch(() => {});
    return { bounds, picture };
  }
}
