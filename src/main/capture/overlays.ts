import { type AppWindow, screen, type WindowOptions } from '@platform';
import type { CaptureState } from '@shared/capture';
import type { DipRect, PhysicalPoint, PhysicalRect } from '@shared/geometry';
import { growRect, rectContains } from '@shared/rects';
import { createAppWindow, drawRoute } from '../windows';
import { barBounds } from './barBounds';
import { roundedBox, roundedFrame } from './roundedShape';

/** What stands over the desktop while people work in other programs, and is in no screenshot. */
export const OVERLAY: WindowOptions = {
  frame: false,
  resizable: false,
  skipTaskbar: true,
  alwaysOnTop: true,
  contentProtection: true,
  show: false,
};

const BAR_RADIUS = 10;

/** How far the region's outline reaches past the region, in DIP. */
const FRAME_BORDER = 3;

const DOUBLE_CLICK_MS = 500;

/** The control bar and the outline of the captured region. */
export class CaptureOverlays {
  private bar: AppWindow | null = null;
  private frame: AppWindow | null = null;

  constructor(private readonly onBarClosedByPerson: () => void) {}

  /** Completes when the control bar can be shown; fails when it was closed before. */
  async prepareBar(region: PhysicalRect | null): Promise<void> {
    const bar = createAppWindow({ ...OVERLAY, title: 'Dovra capture', backgroundColor: '#18202b' });
    this.bar = bar;
    bar.on('closed', () => {
      if (this.bar !== bar) return;
      this.bar = null;
      this.onBarClosedByPerson();
    });
    const { workArea } = screen.getDisplayNearestPoint(await screen.getCursorScreenPoint());
    const bounds = barBounds(workArea, region && screen.physicalToDip(region));
    bar.setBounds(bounds);
    bar.setShape(roundedBox(bounds, BAR_RADIUS));
    await drawRoute(bar, '/overlay/control');
  }

  /** The program in use keeps the keyboard. */
  showBar(): void {
    this.bar?.showInactive();
  }

  barCovers(point: PhysicalPoint): boolean {
    return this.bar !== null && rectContains(screen.dipToPhysical(this.bar.getBounds()), point);
  }

  /** Shows the outline as long as the state wants it. */
  syncFrame({ status, area, region, frameVisible }: CaptureState): void {
    const wanted = status !== 'idle' && area === 'region' && region !== null && frameVisible;
    if (!wanted) this.closeFrame();
    else if (!this.frame) this.openFrame(screen.physicalToDip(region));
  }

  /** The bar stays for a moment, or the second press of a double click on "Finish" would land in the program below. */
  close(): void {
    const { bar } = this;
    this.bar = null;
    setTimeout(() => {
      // While it shows, the engine gives it the keyboard to ask whether it may close.
      bar?.hide();
      bar?.close();
    }, DOUBLE_CLICK_MS);
    this.closeFrame();
  }

  /** Closing takes a moment, in which another one may be wanted. */
  private closeFrame(): void {
    const { frame } = this;
    this.frame = null;
    frame?.close();
  }

  private openFrame(region: DipRect): void {
    const bounds = growRect(region, FRAME_BORDER);
    const frame = createAppWindow({
      ...OVERLAY,
      ...bounds,
      focusable: false,
      enableLargerThanScreen: true,
    });
    this.frame = frame;
    frame.on('closed', () => {
      if (this.frame === frame) this.frame = null;
    });
    frame.setIgnoreMouseEvents(true);
    // Not every desktop can show see-through pages.
    frame.setShape(roundedFrame(bounds, FRAME_BORDER));
    drawRoute(frame, '/overlay/frame').then(
      () => frame.showInactive(),
      (error) => {
        if (!frame.isDestroyed()) console.error('[capture] The outline of the region did not open', error);
      },
    );
  }
}
