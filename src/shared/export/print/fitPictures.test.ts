import { expect, it } from 'vitest';
import { BUILT_IN_TEMPLATES } from '../builtInTemplates';
import { testDocument } from '../testGuide';
import { pictureScale } from './fitPictures';

const modern = BUILT_IN_TEMPLATES[0]!;

function scaleFor(steps: number, description = ''): number {
  const guide = Array.from({ length: steps }, (_, at) => ({
    id: `${at}`,
    imagePath: `${at}.png`,
    description,
  }));
  const doc = testDocument(guide, { image: () => ({ name: '1.png', width: 1600, height: 1000 }) });
  return pictureScale(modern, doc);
}

it('makes pictures smaller only where that saves pages', () => {
  const text = '<p>Look at the list.</p>'.repeat(3);
  expect(scaleFor(1, text)).toBe(1);
  expect(scaleFor(10)).toBe(1);
  expect(scaleFor(10, text)).toBeLessThan(1);
  expect(scaleFor(10, text.repeat(10))).toBe(1);
});
