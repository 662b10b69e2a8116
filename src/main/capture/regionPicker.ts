import { screen } from '@platform';
import type { RegionPickerAnswer, RegionPickerInit } from '@shared/capture/regionPicker';
import type { DipRect, PhysicalRect } from '@shared/geometry';
import { intersect } from '@shared/rects';
import { PlainError } from '../errors';
import { createAppWindow, loadRoute } from '../windows';
import { OVERLAY } from './overlays';

/** A monitor as it looked a moment ago. The picture may still be on its way. */
export interface FrozenMonitor {
  bounds: PhysicalRect;
  picture: Promise<Uint8Array>;
}

interface OpenPicker {
  init: Promise<RegionPickerInit>;
  ready: () => void;
  answer: (answer: RegionPickerAnswer) => void;
}

/** Lets the person drag a rectangle over the frozen picture of a monitor. */
export class RegionPicker {
  private open: OpenPicker | null = null;

  /** Answers physical pixels from the monitor's corner, or null when cancelled. */
  async choose(
    { bounds, picture }: FrozenMonitor,
    mode: RegionPickerInit['mode'],
    lastRegion: PhysicalRect | null,
  ): Promise<PhysicalRect | null> {
    const place = screen.physicalToDip(bounds);
    const scale = bounds.width / place.width;
    const init = picture.then((png) => ({
      imageUrl: `data:image/png;base64,${Buffer.from(png).toString('base64')}`,
      mode,
      scale,
      initial: lastRegion && initialSelection(lastRegion, bounds, scale),
    }));
    const answer = await this.runPicker(place, init);
    const whole = { x: 0, y: 0, width: bounds.width, height: bounds.height };
    return answer === 'full' ? whole : answer && intersect(toPhysical(answer, scale), whole);
  }

  /** What the picker's page asks for when it opens. */
  overlayInit(): Promise<RegionPickerInit> {
    if (!this.open) throw new PlainError('No region picker is open');
    return this.open.init;
  }

  overlayReady(): void {
    this.open?.ready();
  }

  overlayDone(answer: RegionPickerAnswer): void {
    this.open?.answer(answer);
  }

  private async runPicker(place: DipRect, init: Promise<RegionPickerInit>): Promise<RegionPickerAnswer> {
    const window = createAppWindow({ ...OVERLAY, ...place, enableLargerThanScreen: true });
    let ready = () => {};
    const drawn = new Promise<void>((resolve) => {
      ready = resolve;
    });
    const answered = new Promise<RegionPickerAnswer>((answer) => {
      this.open = { init, ready, answer };
      window.on('closed', () => answer(null));
    });
    try {
      await Promise.race([Promise.all([init, loadRoute(window, '/overlay/region'), drawn]), answered]);
      window.show();
      window.focus();
      return await answered;
    } catch (error) {
      if (window.isDestroyed()) return null;
      throw error;
    } finally {
      this.open = null;
      window.close();
    }
  }
}

function initialSelection(region: PhysicalRect, monitor: PhysicalRect, scale: number): DipRect | null {
  const shown = intersect(region, monitor);
  return (
    shown && {
      x: (shown.x - monitor.x) / scale,
      y: (shown.y - monitor.y) / scale,
      width: shown.width / scale,
      height: shown.height / scale,
    }
  );
}

/** A rectangle of the picker's page in whole physical pixels, still from the monitor's corner. */
function toPhysical({ x, y, width, height }: DipRect, scale: number): PhysicalRect {
  return {
    x: Math.round(x * scale),
    y: Math.round(y * scale),
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  };
}
