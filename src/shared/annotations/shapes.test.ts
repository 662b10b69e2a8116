import { describe, expect, test } from 'vitest';
import { calloutPath, keysLayout, parseKeys, shaftEnd, taperedArrowPolygon } from './shapes';

describe('arrows', () => {
  test.each([
    ['long', { x: 100, y: 0 }, { x: 84, y: 0 }],
    ['shorter than its head', { x: 10, y: 0 }, { x: 0, y: 0 }],
    ['next to nothing', { x: 0.5, y: 0 }, { x: 0.5, y: 0 }],
  ])('the shaft of an arrow %s stops inside the head', (_, tip, end) => {
    expect(shaftEnd({ x: 0, y: 0 }, tip, 20)).toEqual(end);
  });

  test('a tapered arrow widens to its neck and ends in its tip', () => {
    const arrow = { x1: 0, y1: 0, x2: 100, y2: 0 };
    expect(taperedArrowPolygon(arrow, 4)).toBe(
      '0,0.5 84.36,3.2 84.36,9.38 100,0 84.36,-9.38 84.36,-3.2 0,-0.5',
    );
    expect(taperedArrowPolygon({ ...arrow, x2: 5 }, 4)).toMatch(/^0,0.5 0,3.2 0,9.38 5,0 /);
  });
});

describe('speech bubbles', () => {
  const bubble = { x: 0, y: 0, width: 200, height: 60 };

  test.each([
    ['inside the bubble: none', 100, 30, null],
    ['below', 100, 120, 'L114 60 L100 120 L86 60'],
    ['far to the left of the bottom: kept off the corner', 0, 140, 'L36 60 L0 140 L8 60'],
    ['on the right edge', 200, 30, 'L200 18 L200 30 L200 42'],
    ['to the left', -80, 30, 'L0 42 L-80 30 L0 18'],
    ['above', 100, -40, 'L86 0 L100 -40 L114 0'],
    ['towards a corner at equal shares: bottom', 300, 90, 'L192 60 L300 90 L164 60'],
  ])('tail %s', (_, tailX, tailY, tail) => {
    const path = calloutPath({ ...bubble, tailX, tailY });
    const plain = calloutPath({ ...bubble, tailX: 100, tailY: 30 });
    expect(tail ? path.replace(`${tail} `, '') : path).toBe(plain);
    expect(path === plain).toBe(tail === null);
  });
});

describe('keys', () => {
  test.each([
    ['Ctrl+Shift+S', ['Ctrl', 'Shift', 'S']],
    ['Ctrl + C', ['Ctrl', 'C']],
    ['Page Up  Enter', ['Page Up', 'Enter']],
    ['a+b+c+d+e+f+g', ['a', 'b', 'c', 'd', 'e', 'f']],
    ['+', []],
  ])('%s', (text, keys) => {
    expect(parseKeys(text)).toEqual(keys);
  });

  test('stand in a row joined by plus signs', () => {
    const row = keysLayout({ x: 10, size: 34, keys: ['Ctrl', 'C'] });
    expect(row.caps.map((cap) => Number(cap.width.toFixed(2)))).toEqual([52.41, 32.3]);
    expect(row.plus[0]).toBeCloseTo(70.91);
    expect(row.width).toBeCloseTo(101.71);
    expect(row.height).toBeCloseTo(36.72);
  });
});
