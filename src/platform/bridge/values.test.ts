import { describe, expect, it } from 'vitest';
import { pack, unpack } from './values';

const there = (value: unknown) => unpack(pack(value));

describe('values on the bridge', () => {
  it.each([
    ['plain records', { a: [1, 'two', null, true], b: { c: '' } }],
    ['absent, undefined and null members', { a: undefined, b: null, list: [undefined, null] }],
    ['dates', { at: new Date(1700000000000), broken: new Date(Number.NaN) }],
    ['numbers outside JSON', [Number.NaN, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]],
    ['records that look like marks', { $: 'undefined', deep: { $: { $: new Uint8Array([1]) } } }],
    ['byte arrays, nested and empty', { pages: [new Uint8Array([1, 2, 3]), new Uint8Array()] }],
    [
      'other typed arrays',
      [new Float32Array([0.5, -1]), new Uint16Array([65535]), new Uint8Array([7]).buffer],
    ],
  ])('keeps %s', (_, value) => {
    expect(there(value)).toStrictEqual(value);
  });

  it('sends only the visible part of a view, and a core buffer as a plain byte array', () => {
    const arrived = there([new Uint8Array([9, 1, 2, 9]).subarray(1, 3), Buffer.from('ab')]) as Uint8Array[];
    expect(arrived).toStrictEqual([new Uint8Array([1, 2]), new Uint8Array([97, 98])]);
  });

  it('leaves the caller’s value as it was', () => {
    const value = { list: [undefined, new Date(0)] };
    pack(value);
    expect(value).toStrictEqual({ list: [undefined, new Date(0)] });
  });

  it('refuses functions', () => {
    expect(() => pack({ run: () => {} })).toThrow('cannot cross the bridge');
  });
});
