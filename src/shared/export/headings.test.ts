import { expect, test } from 'vitest';
import type { ExportStep } from './document';
import { headingsAbove, isHeading, pageStarts } from './headings';
import { callout } from './office/testContent';
import { testDocument } from './testGuide';

/** "section: words" is a text section, "step" a numbered one, and "/" a page break that the person set. */
test.each([
  ['a heading and the words that introduce a step', ['One:', 'Two: Read this.', 'Step'], ['One', 'Two']],
  ['no text above another one', ['One: Read this.', 'Two: And this.', 'Step'], ['Two']],
  ['no text that is long', [`One: ${'Read this. '.repeat(40)}`, 'Step'], []],
  ['no text above a page break', ['One: Well done.', '/Step'], []],
  ['a heading above a page break', ['One: Well done.', 'Two:', '/Step'], ['Two']],
])('%s', (_, steps, titles) => {
  const doc = testDocument(
    ['First', ...steps].map((step, index) => {
      const [title = '', words] = step.replace('/', '').split(/: ?/);
      const settings = { contentBlock: words !== undefined, forceNewPage: step.startsWith('/') };
      return { id: String(index), title, description: words ? `<p>${words}</p>` : '', settings };
    }),
  );
  const last = doc.steps.at(-1)!;
  const above = headingsAbove(doc.steps, doc.steps.length - 1);
  expect(above.map(({ title }) => title)).toEqual(titles);
  expect([...pageStarts(doc.steps, 'one-per-page')]).toEqual([above[0] ?? last]);
});

test.each<[boolean, string, Partial<ExportStep>]>([
  [true, 'no more than its title', {}],
  [true, 'a few words', { text: 'Read this.' }],
  [true, 'a callout above its title', { blocks: [callout('', { position: 'before-title' })] }],
  [false, 'a callout below its title', { blocks: [callout('')] }],
  [false, 'a long text', { text: 'Read this. '.repeat(40) }],
  [false, 'a picture', { image: { name: 'a.png', width: 800, height: 600 } }],
])('it is %s that a step with sub-steps and %s is a heading', (expected, _, fields) => {
  const { steps } = testDocument([{ id: 'chapter' }, { id: 'step', parentId: 'chapter' }]);
  expect(isHeading([{ ...steps[0]!, ...fields }, steps[1]!], 0)).toBe(expected);
});
