import { expect, it } from 'vitest';
import { defaultGuideSettings } from '../defaults';
import { testDocument, testGuide } from './testGuide';

it('keeps the steps that are shown, numbered without the content blocks', () => {
  const doc = testDocument([
    { id: 'skipped', skipped: true },
    { id: 'under-skipped', parentId: 'skipped' },
    { id: 'trashed', deletedAt: '2026-01-01' },
    { id: 'orphan', parentId: 'trashed' },
    { id: 'block', settings: { contentBlock: true }, imagePath: 'never.png' },
    { id: 'last' },
    { id: 'child', parentId: 'last' },
  ]);
  expect(doc.steps.map(({ id, number, depth, image }) => [id, number, depth, image])).toEqual([
    ['orphan', '1', 0, null],
    ['block', '', 0, null],
    ['last', '2', 0, null],
    ['child', '2.1', 1, null],
  ]);
});

it('fills placeholders everywhere, as text and never as markup', () => {
  const placeholders = [
    { key: 'Client', value: '<b>Acme</b>' },
    { key: 'Date', value: 'never' },
  ];
  const doc = testDocument(
    [{ id: 'a', title: '[[client]] [[Step_Count]]', description: '<p>[[Client]] [[Date]]</p>' }],
    {
      guide: testGuide({ title: 'For [[Client]]', settings: { ...defaultGuideSettings, placeholders } }),
      globalPlaceholders: [{ key: 'client', value: 'global' }],
    },
  );
  expect(doc.title).toBe('For <b>Acme</b>');
  expect(doc.steps[0]).toMatchObject({
    title: '<b>Acme</b> 1',
    html: '<p>&lt;b&gt;Acme&lt;/b&gt; 01/02/2026</p>',
    text: '<b>Acme</b> 01/02/2026',
  });
});

it('leads links and choices only to steps that are in the document', () => {
  const branches = [
    { id: '1', label: ' Yes ', target: 'b' },
    { id: '2', label: 'No', target: 'end' },
    { id: '3', label: 'Gone', target: 'gone' },
    { id: '4', label: '  ', target: 'end' },
  ];
  const description = '<p><a href="step:b">there</a> <a href="step:gone">gone</a></p>';
  const [first] = testDocument([
    { id: 'a', description, settings: { branches } },
    { id: 'b', title: 'Save' },
    { id: 'gone', skipped: true },
  ]).steps;
  expect(first?.html).toBe('<p><a href="#step-b">there</a> <a>gone</a></p>');
  expect(first?.markdown).toBe('[there](#step-b) gone');
  expect(first?.branches).toEqual([
    { label: 'Yes', target: { id: 'b', number: '2', title: 'Save' } },
    { label: 'No', target: null },
  ]);
});

it.each([
  ['Step 3', 'Step 2'],
  ['step 3', 'step 2'],
  ['step 3.1.', 'step 2.'],
  ['<strong><em>step 3</em></strong>', 'step 2'],
  ['<strong>step 3</strong>.', 'step 2.'],
  ['a step', 'step 2'],
  ['the last step 3', 'the last step 3'],
  ['<strong>step 3</strong> of old', 'step 3 of old'],
])('names linked steps by the numbers that they have in the document: %s', (written, text) => {
  const description = `<p><a href="step:c">${written}</a>, <a href="step:c">step 3</a></p>`;
  const [first] = testDocument([{ id: 'a', description }, { id: 'b', skipped: true }, { id: 'c' }]).steps;
  expect(first?.text).toBe(`${text}, step 2`);
});

it('names a linked step without a number by its title, and one that is gone not at all', () => {
  const links = ['skipped', 'section', 'gone'].map((id) => `<a href="step:${id}">step 2</a>`);
  const description = `<p>${links.join(', ')}. <a href="step:gone">Step 3</a></p>`;
  const [first] = testDocument([
    { id: 'a', description },
    { id: 'skipped', title: 'Cut & paste', skipped: true },
    { id: 'section', title: 'Later', settings: { contentBlock: true } },
    { id: 'b', title: 'Another' },
  ]).steps;
  expect(first?.html).toBe(
    '<p><a>“Cut &amp; paste”</a>, <a href="#step-section">“Later”</a>, <a>a step</a>. <a>A step</a></p>',
  );
});

it('shows callouts as they were typed, and rich text as rich text', () => {
  const callout = { id: '1', type: 'info', position: 'after-description', title: '' } as const;
  const typed = [
    'Press <Enter> & wait\nfor [[Guide_Title]]',
    'Put <b>x</b>\nand <br> first',
    '<p>Press <b>Enter</b></p>',
  ];
  const textBlocks = typed.map((description) => ({ ...callout, description }));
  const [step] = testDocument([{ id: 'a', settings: { textBlocks } }]).steps;
  expect(step?.blocks.map((block) => block.html)).toEqual([
    'Press &lt;Enter&gt; &amp; wait<br>for Guide',
    'Put &lt;b&gt;x&lt;/b&gt;<br>and &lt;br&gt; first',
    '<p>Press <b>Enter</b></p>',
  ]);
});

it('describes every picture', () => {
  const alts = testDocument([
    { id: 'a', title: 'Title', settings: { altText: ' Alt ' } },
    { id: 'b', title: 'Title', settings: { altText: ' ' } },
    { id: 'c' },
  ]).steps.map((step) => step.alt);
  expect(alts).toEqual(['Alt', 'Title', 'Step 3']);
});
