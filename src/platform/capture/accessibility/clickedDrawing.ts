import { setTimeout } from 'node:timers/promises';
import type { PhysicalPoint } from '../../types';
import type { DesktopWindow } from '../screen/windows';
import { type Drawing, drawingAt, ShapeEntry } from './shapeEntry';

const AFTER_CLICK_MS = 100;

/** What was clicked last, when it is a drawing: its selected shape gets what no field does. */
export class ClickedDrawing {
  private drawing: Drawing | null = null;
  private lastClick: PhysicalPoint | null = null;

  constructor(private readonly activeWindow: () => Promise<DesktopWindow | null>) {}

  async note(click: PhysicalPoint): Promise<void> {
    this.drawing = null;
    this.lastClick = click;
    // The click itself comes first, and may bring its window to the front.
    await setTimeout(AFTER_CLICK_MS);
    const window = this.lastClick === click ? await this.activeWindow() : null;
    const drawing = window && (await drawingAt(window, click));
    if (this.lastClick === click) this.drawing = drawing;
  }

  newEntry(): ShapeEntry | null {
    return this.drawing && new ShapeEntry(this.drawing);
  }
}
