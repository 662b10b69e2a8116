import { expect, test } from 'vitest';
import { requireSameSite } from './siteOfRecord';

test('the scheme and "www." make no other site', () => {
  const record = { id: '5', url: 'http://www.example.com/?p=5', at: '', title: '' };
  expect(() => requireSameSite('wordpress', record, 'https://example.com')).not.toThrow();
  expect(() => requireSameSite('wordpress', record, 'https://blog.example.com')).toThrow('different');
});
