import { describe, expect, it } from 'vitest';
import { noFrame } from '../annotations/imageLook';
import { captureMarkers } from '../capture/markers';
import { defaultCapturePreferences } from '../capture/preferences';
import type { ImageRect } from '../geometry';
import { rectContains } from '../rects';
import { focusRect, hotspotFor, pictureArea } from './focus';
import { testStep } from './testGuide';

const screen = { width: 1920, height: 1080 };
const withControl = (bounds: ImageRect, click = { x: 0, y: 0 }) =>
  testStep({ id: 'a', click, capture: { element: { bounds } } });

describe('focusRect', () => {
  it.each([
    ['a small control in the middle', { x: 950, y: 535, width: 20, height: 10 }, [480, 270, 960, 540]],
    ['a wide control keeps room around it', { x: 400, y: 400, width: 600, height: 20 }, [40, 39, 1320, 743]],
    ['a click in a corner', null, [0, 0, 960, 540]],
  ])('%s', (_, bounds, [x, y, width, height]) => {
    const step = bounds ? withControl(bounds) : testStep({ id: 'a', click: { x: 5, y: 5 } });
    expect(focusRect(step, screen)).toEqual({ x, y, width, height });
  });

  it('is none for a click outside the crop', () => {
    const crop = { x: 500, y: 500, width: 200, height: 200 };
    expect(focusRect(testStep({ id: 'a', crop, click: { x: 5, y: 5 } }), screen)).toBeNull();
  });
});

describe('hotspotFor', () => {
  const hotspot = (step: ReturnType<typeof testStep>, view = {}) =>
    hotspotFor(step, screen, pictureArea(step, screen, view));

  it('is the part of the control that the crop shows', () => {
    const step = {
      ...withControl({ x: 90, y: 100, width: 40, height: 20 }),
      crop: { x: 100, y: 0, width: 400, height: 200 },
    };
    expect(hotspot(step)).toEqual({ x: 0, y: 0.5, width: 0.075, height: 0.1 });
  });

  it('stays on the control when the picture has a frame', () => {
    const frame = { ...noFrame, style: 'background' as const, padding: 50 };
    const step = testStep({ ...withControl({ x: 0, y: 0, width: 384, height: 216 }), settings: { frame } });
    // The frame adds 960 pixels on every side.
    expect(hotspot(step)).toEqual({ x: 960 / 3840, y: 960 / 3000, width: 0.1, height: 216 / 3000 });
    expect(hotspot(step, { frame: false })).toEqual({ x: 0, y: 0, width: 0.2, height: 0.2 });
  });

  it.each([
    ['an outline', { shape: 'outline', x: 896, y: 446, width: 108, height: 58 }, [900, 450, 100, 50]],
    ['a circle', { shape: 'circle', x: 900, y: 600 }, [856.8, 556.8, 86.4, 86.4]],
    ['a circle that still marks the control', { shape: 'circle', x: 110, y: 110 }, [100, 100, 200, 20]],
    ['none: it was removed', null, [100, 100, 200, 20]],
  ] as const)('follows the click marker: %s', (_, marker, [x, y, width, height]) => {
    const style = { kind: 'click-marker', id: 'm', size: 40, fill: '', stroke: '' } as const;
    const annotations = marker ? [{ ...style, ...marker }] : [];
    const step = { ...withControl({ x: 100, y: 100, width: 200, height: 20 }), annotations };
    const target = { x: x / 1920, y: y / 1080, width: width / 1920, height: height / 1080 };
    const close = Object.fromEntries(
      Object.entries(target).map(([key, share]) => [key, expect.closeTo(share)]),
    );
    expect(hotspot(step)).toEqual(close);
    expect(rectContains(focusRect(step, screen)!, { x: x + width / 2, y: y + height / 2 })).toBe(true);
  });

  it.each(['circle', 'rect', 'outline'] as const)(
    'is the same with the marker as it was recorded: %s',
    (shape) => {
      const preferences = structuredClone(defaultCapturePreferences);
      preferences.markClick = { ...preferences.markClick, enabled: true, shape };
      for (const element of [
        { x: 0, y: 3, width: 200.5, height: 20 },
        { x: 5, y: 5, width: 1900, height: 1000 },
      ]) {
        const click = { x: 250, y: 12 };
        const step = withControl(element, click);
        const annotations = captureMarkers(click, preferences, () => 'm', { bounds: element, image: screen });
        expect(hotspot({ ...step, annotations })).toEqual(hotspot(step));
      }
    },
  );

  it('is none once the picture was replaced and only the control’s details are left', () => {
    const step = { ...withControl({ x: 100, y: 100, width: 200, height: 20 }), click: null };
    expect(hotspot(step)).toBeNull();
    expect(focusRect(step, screen)).toBeNull();
  });

  it('is none when the click is cropped away', () => {
    const step = testStep({
      id: 'a',
      click: { x: 5, y: 5 },
      crop: { x: 100, y: 100, width: 100, height: 100 },
    });
    expect(hotspot(step)).toBeNull();
  });
});
