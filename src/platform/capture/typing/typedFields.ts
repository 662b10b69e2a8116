import { growRect } from '@shared/rects';
import type { PhysicalRect } from '../../types';

const MOST_KEPT = 10;
/** Between the frame of a field and its text. */
const FRAME = 2;

/**
 * Where typed texts stood when their pictures were taken: by the time somebody looks for them, the window may
 * have closed. Only in memory, only the latest few.
 */
export class TypedFields {
  private readonly fields = new Map<number, { text: string; bounds: PhysicalRect }>();

  note(eventId: number, text: string, bounds: PhysicalRect): void {
    this.fields.set(eventId, { text, bounds });
    const [oldest] = this.fields.keys();
    if (this.fields.size > MOST_KEPT && oldest !== undefined) this.fields.delete(oldest);
  }

  placesOf(eventId: number, text: string): PhysicalRect[] {
    const field = this.fields.get(eventId);
    return field?.text.includes(text) ? [growRect(field.bounds, -FRAME)] : [];
  }

  clear(): void {
    this.fields.clear();
  }
}
