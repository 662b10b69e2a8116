import { describe, expect, it } from 'vitest';
import type { ImageRect } from '../geometry';
import { captureMarkers, usableOutline } from './markers';
import { type CapturePreferences, defaultCapturePreferences as preferences } from './preferences';

const image = { width: 1000, height: 500 };
const rect = (x: number, y: number, width: number, height: number): ImageRect => ({ x, y, width, height });

describe('usableOutline', () => {
  it.each<[string, ImageRect | null, boolean]>([
    ['nothing', null, false],
    ['the smallest control', rect(0, 0, 6, 6), true],
    ['a sliver', rect(10, 10, 5, 40), false],
    ['60 % of the picture, up to its edge', rect(400, 200, 600, 300), true],
    ['a page', rect(0, 0, 601, 100), false],
    ['a control partly off the picture', rect(901, 10, 100, 20), false],
  ])('%s', (_, bounds, usable) => expect(usableOutline(bounds, image)).toBe(usable ? bounds : null));
});

describe('captureMarkers', () => {
  const both: CapturePreferences = { ...preferences, showCursor: { enabled: true, type: 'text' } };
  const marks = (bounds: ImageRect | null, settings = both) =>
    captureMarkers({ x: 20, y: 30 }, settings, () => 'id', { bounds, image });

  it('outlines the control and draws the cursor at the click', () => {
    expect(marks(rect(2, 10, 50, 40))).toEqual([
      {
        ...{ kind: 'click-marker', id: 'id', x: -2, y: 6, width: 58, height: 48, shape: 'outline' },
        ...{ size: 40, fill: 'transparent', stroke: '#f59e0b' },
      },
      { kind: 'cursor', id: 'id', x: 20, y: 30, cursor: 'text' },
    ]);
  });

  it('falls back to a dot where no outline can be drawn', () => {
    expect(marks(null, preferences)).toEqual([
      {
        ...{ kind: 'click-marker', id: 'id', x: 20, y: 30, shape: 'circle', size: 40 },
        ...{ fill: 'rgba(255, 196, 0, 0.35)', stroke: '#f59e0b' },
      },
    ]);
  });

  it('marks nothing without a point', () => {
    expect(captureMarkers(null, both, () => 'id')).toEqual([]);
  });
});
