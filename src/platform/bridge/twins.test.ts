import { expect, it } from 'vitest';
import { admitTwins, fromTwin, toTwin } from './twins';

it.each(['vl-img://3f2a/a%20b.png?v=1#x', 'vl-preview://preview/77', 'vl-img://host'])(
  'gives %s a twin and finds it again',
  (address) => {
    expect(toTwin(address)).toMatch(/^https:\/\/[^/]+\.invalid/);
    expect(fromTwin(toTwin(address))).toBe(address);
  },
);

it.each([
  'https://example.com/a',
  'file:///a/b.png',
  'data:image/png;base64,AA',
  'blob:null/1',
  'picture.png',
  '',
])('leaves %j alone', (address) => {
  expect(toTwin(address)).toBe(address);
  expect(fromTwin(address)).toBe(address);
});

it('admits the twins only where the policy admits the scheme', () => {
  expect(
    admitTwins("img-src 'self' vl-img:; media-src vl-rec:; frame-src 'none'", ['vl-img', 'vl-rec']),
  ).toBe(
    "img-src 'self' vl-img: https://*.vl-img.invalid; media-src vl-rec: https://*.vl-rec.invalid; frame-src 'none'",
  );
});
