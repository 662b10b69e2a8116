import { type AppWindow, screen } from '@platform';
import type { DipRect, PhysicalRect } from '@shared/geometry';
import { intersect } from '@shared/rects';
import type { RegionPickerAnswer, RegionPickerInit } from '@shared/regionPicker';
import { PlainError } from '../errors';
import { createAppWindow, drawRoute } from '../windows';
import { OVERLAY } from './overlays';

/** What the person is to choose from: a monitor as it looked a moment ago. */
export interface FrozenMonitor {
  bounds: PhysicalRect;
  png: Uint8Array;
}

interface OpenPicker {
  window: AppWindow;
  init: RegionPickerInit;
  answer: (answer: RegionPickerAnswer) => void;
}

/** Lets the person drag a rectangle over the frozen picture of a monitor. */
export class RegionPicker {
  private open: OpenPicker | null = null;

  /** Answers physical pixels from the monitor's corner, or null when cancelled. */
  async choose(
    { bounds, png }: FrozenMonitor,
    mode: RegionPickerInit['mode'],
    lastRegion: PhysicalRect | null,
  ): Promise<PhysicalRect | null> {
    if (this.open) throw new PlainError('The region picker is already open');
    const place = screen.toDip(bounds);
    const scale = bounds.width / place.width;
    const answer = await this.ask(place, {
      imageUrl: `data:image/png;base64,${Buffer.from(png).toString('base64')}`,
      mode,
      scale,
      initial: lastRegion && initialSelection(lastRegion, bounds, scale),
    });
    const whole = { x: 0, y: 0, width: bounds.width, height: bounds.height };
    return answer === 'full' ? whole : answer && intersect(toPhysical(answer, scale), whole);
  }

  /** What the picker's page asks for when it opens. */
  init(): RegionPickerInit {
    if (!this.open) throw new PlainError('No region picker is open');
    return this.open.init;
  }

  done(answer: RegionPickerAnswer): void {
    this.open?.answer(answer);
  }

  private async ask(place: DipRect, init: RegionPickerInit): Promise<RegionPickerAnswer> {
    const window = createAppWindow({
      ...OVERLAY,
      ...place,
      title: 'Dovra',
      enableLargerThanScreen: true,
      backgroundColor: '#000000',
    });
    const answered = new Promise<RegionPickerAnswer>((answer) => {
      this.open = { window, init, answer };
      window.on('closed', () => answer(null));
    });
    try {
      await Promise.race([drawRoute(window, '/overlay/region'), answered]);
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
export function toPhysical({ x, y, width, height }: DipRect, scale: number): PhysicalRect {
  return {
    x: Math.round(x * scale),
    y: Math.round(y * scale),
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  };
}
