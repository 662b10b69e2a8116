import { expect, test } from 'vitest';
import { watermarkScale } from './watermarkScale';

test('a long watermark keeps its corners on the page at any angle, and a short one its size', () => {
  const page = { width: 595, height: 842 };
  for (let angle = -180; angle <= 180; angle += 7) {
    expect(watermarkScale(page, { width: 200, height: 72 }, angle)).toBe(1);
    const scale = watermarkScale(page, { width: 2000, height: 72 }, angle);
    const turn = (angle * Math.PI) / 180;
    for (const [x, y] of [
      [1000, 36],
      [1000, -36],
    ] as const) {
      const across = (x * Math.cos(turn) - y * Math.sin(turn)) * scale;
      const down = (x * Math.sin(turn) + y * Math.cos(turn)) * scale;
      expect(Math.abs(across)).toBeLessThan(page.width / 2);
      expect(Math.abs(down)).toBeLessThan(page.height / 2);
    }
  }
});
