import { expect, test } from 'vitest';
import type { BlurMark, BlurMode } from '../annotations';
import { missingBlurs, withoutUncovered } from './missingBlurs';

/** The letters stand three pixels inside: from 103 to 197, and from 103 to 157. */
const TEXT = { x: 100, y: 100, width: 100, height: 60 };

const blur = (box: Partial<typeof TEXT>, mode?: BlurMode): BlurMark => {
  return { kind: 'blur', id: 'a', reason: 'manual', ...TEXT, ...box, mode };
};
const large = { x: 20, width: 300, height: 90 };

test.each([
  ['all letters, solid', blur(large, 'solid'), 'pixelate', true],
  ['all letters, blurred', blur(large), 'pixelate', true],
  ['no more than the letters', blur({ x: 103, y: 103, width: 94, height: 54 }, 'solid'), undefined, true],
  ['all but half a letter', blur({ width: 90 }, 'solid'), undefined, false],
  ['all but the tops of the letters', blur({ y: 110 }, 'solid'), undefined, false],
  ['a part of the word, pixelated', blur({ width: 40 }, 'pixelate'), 'pixelate', false],
  ['all letters, pixelated', blur(large, 'pixelate'), undefined, false],
  ['all letters, only blurred', blur(large), 'solid', false],
  ['the same area', blur({}, 'pixelate'), 'solid', true],
] as const)('a text to hide under a blur over %s', (_, known, mode, isHidden) => {
  const wanted = blur({}, mode);
  expect(missingBlurs([wanted], [known])).toEqual(isHidden ? [] : [wanted]);
});

test.each([
  ['the end of the cell before it', { x: 70, width: 130 }, true],
  ['a value in the next row', { y: 150 }, false],
  ['another value as long', { x: 100, width: 210 }, false],
])('an uncovered value that is read anew with %s', (_, box, isSame) => {
  const [found, uncovered] = [blur(box), blur({})].map((mark) => ({ ...mark, reason: 'email' }) as const);
  expect(withoutUncovered([found!], [uncovered!])).toEqual(isSame ? [] : [found]);
});
