import { expect, it } from 'vitest';
import { BUILT_IN_TEMPLATES } from '../template/builtInTemplates';
import { testDocument } from '../testGuide';
import { pictureRoom, pictureScale } from './fitPictures';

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

it('keeps a tall picture on the page of its text while enough of it is left', () => {
  const room = (sentences: number) => {
    const description = `<p>${'Look at the list and wait for it to change. '.repeat(sentences)}</p>`;
    const image = () => ({ name: '1.png', width: 500, height: 1600 });
    const doc = testDocument([{ id: '1', imagePath: '1.png', description }], { image });
    return pictureRoom(modern, doc.steps[0]!) ?? 0;
  };
  expect(room(10)).toBeGreaterThan(150);
  expect(room(30)).toBeLessThan(room(10));
  expect(room(100)).toBe(0);
});
