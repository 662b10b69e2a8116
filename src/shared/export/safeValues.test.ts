import { expect, it } from 'vitest';
import { safeColor, safeFont, safeImage } from './safeValues';

it.each([
  [' #FFF ', '#FFF'],
  ['#12345678', '#12345678'],
  ['#12345', 'transparent'],
  ['red', 'transparent'],
  ['#fff; background: url(//x)', 'transparent'],
])('colour "%s"', (text, color) => expect(safeColor(text)).toBe(color));

it.each([
  [`Ari_al"'; } x {`, "'Arial  x', 'Segoe UI', Arial, sans-serif"],
  ['"";', "'Segoe UI', Arial, sans-serif"],
])('font "%s"', (family, list) => expect(safeFont(family)).toBe(list));

it.each([
  ['data:image/png;base64,iVBORw0KGgo=', true],
  ['data:image/png;base64,iVBO" onerror="alert(1)', false],
  ['data:text/html;base64,aGk=', false],
  ['https://example.com/pixel.png', false],
])('picture "%s"', (text, safe) => expect(safeImage(text)).toBe(safe ? text : ''));
