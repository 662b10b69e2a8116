import { expect, it } from 'vitest';
import { withoutSecrets } from './addressSecrets';

it.each([
  ['http://ada:hunter2@shop.example/a', 'http://shop.example/a'],
  [
    'https://shop.example/?user=ada&password=hunter2&lang=en#top',
    'https://shop.example/?user=ada&password=&lang=en#top',
  ],
  ['https://shop.example/#access_token=abc&state=1', 'https://shop.example/#access_token=&state=1'],
  ['https://shop.example/@ada?passengers=2', 'https://shop.example/@ada?passengers=2'],
  ['https://shop.example/?passcode=4711&Passphrase=two+words', 'https://shop.example/?passcode=&Passphrase='],
  ['shop.example/?pw=two words - Browser', 'shop.example/?pw= - Browser'],
])('%s', (address, kept) => expect(withoutSecrets(address)).toBe(kept));
