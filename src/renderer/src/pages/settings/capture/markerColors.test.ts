import { defaultCapturePreferences } from '@shared/capture/preferences';
import { expect, test } from 'vitest';
import { toFill, toHex } from './markerColors';

test.each([
  [defaultCapturePreferences.markClick.color, '#ffc400'],
  ['rgb(0, 5, 255)', '#0005ff'],
  ['#AbCdEf', '#AbCdEf'],
  ['red', '#ffc400'],
  ['rgba(300, 0, 0, 1)', '#ffc400'],
])('the picker shows %s as %s', (stored, shown) => {
  expect(toHex(stored)).toBe(shown);
});

test('a picked fill is see-through and comes back to the picker unchanged', () => {
  expect(toFill('#00ff00')).toBe('rgba(0, 255, 0, 0.35)');
  expect(toHex(toFill('#12ab9f'))).toBe('#12ab9f');
});
