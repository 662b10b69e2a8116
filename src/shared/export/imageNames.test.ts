import { expect, it } from 'vitest';
import { imageName, slug } from './imageNames';

it.each([
  ['Ünïcode Café!', 'unicode-cafe'],
  ['CON', 'con-1'],
  ['com10', 'com10'],
  ['../../etc/passwd', 'etc-passwd'],
  ['?!…', ''],
  [`${'a'.repeat(39)} b`, 'a'.repeat(39)],
])('slug of "%s"', (text, name) => expect(slug(text)).toBe(name));

it('numbers pictures from 01', () => {
  expect(imageName(0, 'Click Save', 'png')).toBe('images/01-click-save.png');
  expect(imageName(99, '…', 'jpg')).toBe('images/100.jpg');
});
