import { expect, it } from 'vitest';
import {
  isNinjaDomain,
  ninjaFileName,
  ninjaFolderPath,
  ninjaHost,
  normalizeNinjaArticleStyle,
} from './ninjaone';

it.each([
  ['acme.rmm.test', 'https://acme.rmm.test'],
  [' https://Acme.rmm.test/#/editor?x=1 ', 'https://acme.rmm.test'],
  ['http://localhost:8080/x', 'http://localhost:8080'],
  ['http://acme.rmm.test', null],
  ['acme', null],
  ['https://[::1]', null],
  ['https://joe@acme.rmm.test', null],
  ['ftp://acme.rmm.test', null],
  ['  ', null],
])('takes the instance out of %j', (typed, origin) => {
  expect(ninjaHost(typed)).toBe(origin);
});

it('completes an article style out of anything', () => {
  const complete = normalizeNinjaArticleStyle({
    accent: '#ABCDEF',
    textSize: 15,
    dividers: 0,
    font: 'serif',
  });
  expect(complete).toEqual({
    font: 'serif',
    spacing: 'comfortable',
    accent: '#ABCDEF',
    textSize: 14,
    headingSize: 20,
    dividers: true,
    callouts: 'filled',
  });
  expect(normalizeNinjaArticleStyle('x')).toEqual(normalizeNinjaArticleStyle({}));
});

it('makes folder paths and file names that NinjaOne takes', () => {
  expect(ninjaFolderPath('Guides / IT\\', ['Sales|EU', ' '])).toBe('Guides|IT|Sales-EU');
  expect([ninjaFileName('a/b: c', 'pdf'), ninjaFileName('?*', 'docx')]).toEqual(['a b c.pdf', 'Guide.docx']);
});

it('is not fooled by a domain that only ends like NinjaOne’s', () => {
  expect(['https://eu.ninjarmm.com', 'https://evilninjarmm.com'].map(isNinjaDomain)).toEqual([true, false]);
});
