import { expect, it } from 'vitest';
import { withoutSensitiveValues } from './addressValues';

it.each([
  ['/pay?a=4111+1111+1111+1111&b=4111111111111111&lang=en', '/pay?a=&b=&lang=en'],
  ['/#/find?to=ada%40example.com&off=100%#cc=ada@example.com', '/#/find?to=&off=100%#cc='],
  ['/pay?card=4111 1111 1111 1111 — Browser', '/pay?card= — Browser'],
])('empties the values of %s', (address, kept) =>
  expect(withoutSensitiveValues(address, ['card', 'email'])).toBe(kept),
);

it.each([
  'https://docs.example/guides/2024/how-to-export-a-quarterly-report',
  'https://find.example/?q=how+to+export+a+quarterly+report+in+2024',
  'https://shop.example/?kind-not-asked-for=ada%40example.com',
])('keeps %s', (address) => expect(withoutSensitiveValues(address, ['card', 'secret'])).toBe(address));
