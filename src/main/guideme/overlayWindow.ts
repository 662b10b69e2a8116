import { type AppWindow, type Display, screen } from '@platform';
import type { DipRect, PhysicalRect } from '@shared/geometry';
import { CORNER_RADIUS, type GuideMeLayout, RING_WIDTH } from '@shared/guideme/layout';
import { centerOf, growRect, intersect, sameRect } from '@shared/rects';
import { OVERLAY } from '../capture/overlays';
import { roundedBox, roundedFrame } from '../capture/roundedShape';
import { createAppWindow, drawRoute } from '../windows';

const DIM_OPACITY = 0.28;

export interface OverlayOptions {
  /** Keeps it out of screenshots. */
  contentProtection: boolean;
  /** Also called by `destroy`. */
  onClosed: () => void;
}

export type Overlay = Pick<OverlayWindow, keyof OverlayWindow>;

/** The window of a walk. It covers one display, but is cut to the ring and the card, and only the card takes clicks. */
export class OverlayWindow {
  private readonly window: AppWindow;
  private display: Display = screen.getPrimaryDisplay();

  constructor({ contentProtection, onClosed }: OverlayOptions) {
    this.window = createAppWindow({
      ...OVERLAY,
      ...this.display.bounds,
      contentProtection,
      focusable: false,
      enableLargerThanScreen: true,
      backgroundColor: '#18202b',
    });
    this.window.setShape([]);
    this.window.on('closed', onClosed);
  }

  /** Shows it on the pointer's display; fails when it is closed before its page has loaded. */
  async open(): Promise<void> {
    const place = async () => this.cover(screen.getDisplayNearestPoint(await screen.getCursorScreenPoint()));
    await Promise.all([place(), drawRoute(this.window, '/overlay/guideme')]);
    this.window.showInactive();
  }

  get monitor(): PhysicalRect {
    return this.display.physicalBounds;
  }

  /** Moves to the control's display, and returns where the control is in the page. */
  follow(control: PhysicalRect): DipRect {
    const rect = screen.physicalToDip(control);
    this.cover(displayOf(rect));
    // The control may be in a menu, which opened above the overlay.
    this.window.moveTop();
    const { x, y } = this.display.bounds;
    return { ...rect, x: rect.x - x, y: rect.y - y };
  }

  cutTo({ card, spotlight }: GuideMeLayout): void {
    const view = { ...this.display.bounds, x: 0, y: 0 };
    const placed = (parts: DipRect[], { x, y }: DipRect) =>
      parts.flatMap((part) => intersect({ ...part, x: part.x + x, y: part.y + y }, view) ?? []);
    const cardParts = placed(roundedBox(card, CORNER_RADIUS), card);
    const ring = spotlight && growRect(spotlight, RING_WIDTH);
    const ringParts = ring ? placed(roundedFrame(ring, RING_WIDTH, CORNER_RADIUS), ring) : [];
    const hole = spotlight && intersect(spotlight, view);
    this.window.setShape([...cardParts, ...ringParts]);
    this.window.setInputShape(cardParts);
    this.window.setBackdrop(hole && { hole, opacity: DIM_OPACITY });
  }

  destroy(): void {
    this.window.destroy();
  }

  private cover(display: Display): void {
    if (!sameRect(display.bounds, this.display.bounds)) this.window.setBounds(display.bounds);
    this.display = display;
  }
}

/** The display that the rectangle overlaps most. */
function displayOf(rect: DipRect): Display {
  const overlap = ({ bounds }: Display) => {
    const shared = intersect(bounds, rect);
    return shared ? shared.width * shared.height : 0;
  };
  return screen
    .getAllDisplays()
    .reduce(
      (best, next) => (overlap(next) > overlap(best) ? next : best),
      screen.getDisplayNearestPoint(centerOf(rect)),
    );
}
