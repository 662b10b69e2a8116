import { writeFile } from 'node:fs/promises';
import type { PhysicalPoint, PhysicalRect } from '../../types';
import { type Patch, partOf } from './patch';
import { cropPixels, type Pixels } from './pixels';
import { encodePng } from './png';
import { ScreenGrabber } from './screenGrabber';

interface Moment {
  seen: PhysicalRect;
  pixels: Promise<Pixels>;
}

interface Kept {
  point: PhysicalPoint;
  area: PhysicalRect;
  pixels: Promise<Pixels>;
  png: Promise<Buffer>;
}

/** Long enough for the texts of its step to be located, which the end of a capture may have to wait for. */
const TAKEN_KEPT_MS = 10 * 60_000;

/** Takes pictures of the screen, and keeps those of the moments in which people acted. */
export class Pictures {
  private readonly grabber = new ScreenGrabber();
  private readonly moments = new Map<number, Moment>();
  private readonly kept = new Map<number, Kept>();
  private taken: Kept | null = null;

  prepare(): Promise<void> {
    return this.grabber.prepare();
  }

  protect(window: number): Promise<void> {
    return this.grabber.protect(window);
  }

  unprotect(window: number): Promise<void> {
    return this.grabber.unprotect(window);
  }

  async capture(area: PhysicalRect) {
    const pixels = await this.grabber.grab(area);
    return { width: pixels.width, height: pixels.height, png: await encodePng(pixels) };
  }

  async captureToFile(area: PhysicalRect, path: string): Promise<void> {
    this.taken = null;
    await writeFile(path, await encodePng(await this.grabber.grab(area)), { flush: true });
  }

  /** Pictures this moment. */
  look(moment: number, seen: PhysicalRect, frozen: boolean): void {
    const pixels = frozen ? this.grabber.grabFrozen(seen) : this.grabber.grab(seen);
    // A failed grab is told to whoever takes the picture.
    pixels.catch(() => {});
    this.moments.set(moment, { seen, pixels });
  }

  /** Of the moment's picture, only the part that shows `area` is wanted. */
  keep(moment: number, area: PhysicalRect, point: PhysicalPoint): void {
    const { seen, pixels } = this.moments.get(moment)!;
    this.moments.delete(moment);
    const part = { ...area, x: area.x - seen.x, y: area.y - seen.y };
    const cropped = pixels.then((picture) => cropPixels(picture, part));
    const png = cropped.then(encodePng);
    png.catch(() => {});
    this.kept.set(moment, { point, area, pixels: cropped, png });
  }

  /** Writes what was kept of a moment as a PNG file, and answers what that shows of the screen. */
  async take(moment: number, path: string): Promise<PhysicalRect> {
    const kept = this.kept.get(moment);
    if (!kept) throw new Error('No picture of this moment was kept');
    this.kept.delete(moment);
    this.taken = kept;
    setTimeout(() => {
      if (this.taken === kept) this.taken = null;
    }, TAKEN_KEPT_MS).unref();
    await writeFile(path, await kept.png, { flush: true });
    return kept.area;
  }

  /** A part of the picture that was taken last, when that is of an action at this point. */
  async takenPatch(point: PhysicalPoint, area: PhysicalRect): Promise<Patch | null> {
    const { taken } = this;
    if (taken?.point.x !== point.x || taken.point.y !== point.y) return null;
    return partOf({ area: taken.area, pixels: await taken.pixels }, area);
  }

  drop(moment: number): void {
    this.moments.delete(moment);
    this.kept.delete(moment);
  }
}
