import { expect, test } from 'vitest';
import type { Step } from '../../records';
import { defaultSettings } from '../../settings';
import {
  batchSegments,
  introToHtml,
  isAutoTitle,
  parseRewriteAnswer,
  parseStepAnswer,
  parseTranslateAnswer,
  stepContext,
  stepWriterPrompt,
} from '.';

test.each([
  ['Sure! {"title": " Click  }\\" here.", "alt": 3} Anything else?', 'Click }" here'],
  ['{"title": "No"}\n```JSON\n{"title": "Yes"}\n```', 'Yes'],
  ['{"title": "Save &amp; &quot;Close&quot;"}', 'Save & "Close"'],
  [String.raw`{"title": "Open \[\[user\_1\]\] in \\srv"}`, String.raw`Open [[user_1]] in \srv`],
])('the title is found in %j', (answer, title) => {
  expect(parseStepAnswer(answer)).toEqual({ title, description: '', alt: '' });
});

test.each([
  ['```\nnothing\n``` {"title": "A"}', 'did not contain JSON'],
  ['{"title": "A", "description": "B}', 'incomplete JSON'],
  ['{"title": A}', 'couldn’t be read'],
  ['[{"title": "A"}]', 'had no title'],
])('%j is refused', (answer, message) => expect(() => parseStepAnswer(answer)).toThrow(message));

test.each([
  [' ', true],
  ['click here and press enter', true],
  ['Type "a" in "Name (full)" and press Enter', true],
  ['Right-click the row', true],
  ['Right-clicking helps', false],
  ['Click "Save" to finish', false],
])('%j is automatic: %s', (title, automatic) => {
  expect(isAutoTitle(title, defaultSettings.capture.autoTitles)).toBe(automatic);
});

test('a password never enters the prompt', () => {
  const capture = { element: { name: 'Password' }, typed: { text: 'hunter2', secret: true } };
  const texts = { title: '', description: '<p>A &amp; B</p>' };
  const step = { ...texts, originalImagePath: null, annotations: [], capture } as unknown as Step;
  const extras = { narration: 'Say "hi"', previousScreen: true };
  const context = stepContext(step, '', '2.1', null, null, false, extras);
  const options = { tone: 'formal', language: '', titles: true, descriptions: false, alt: false } as const;
  expect(stepWriterPrompt(context, options).text.split('\n')).toEqual([
    'Guide: (untitled)',
    'This is step 2.1.',
    'This is the first step.',
    'The user clicked a control named "Password".',
    'The user typed: (a password; never mention it)',
    'There is no title yet.',
    'Current description: A & B',
    'No screenshot is available.',
    `Narration while recording this step: "Say 'hi'"`,
    'Keep the current description (return it unchanged).',
  ]);
});

test('answers become safe rich text', () => {
  expect(introToHtml('A <b>\n- one\n• two\n\n-three\n* four')).toBe(
    '<p>A &lt;b&gt;</p><ul><li><p>one</p></li><li><p>two</p></li></ul><p>-three</p><ul><li><p>four</p></li></ul>',
  );
  expect(parseRewriteAnswer('A\nB\n\n1 < 2 &amp; 3')).toBe('<p>A<br>B</p><p>1 &lt; 2 &amp; 3</p>');
  expect(
    parseRewriteAnswer('```html\n<script>x()</script><a href="https://a.example" onclick="x()">A</a>\n```'),
  ).toBe('<a href="https://a.example">A</a>');
});

test('a translation that loses a placeholder, or was not asked for, is not taken', () => {
  const sent = [
    { id: 'a', text: 'At [[Company]]' },
    { id: 'b', text: 'Save' },
  ];
  const answer = [
    { id: 'a', text: 'Bei [[Firma]]' },
    null,
    { id: 'b', text: 'Speichern' },
    { id: 'c', text: 'X' },
  ];
  expect(Object.fromEntries(parseTranslateAnswer(JSON.stringify(answer), sent))).toEqual({
    b: 'Speichern',
  });
});

test.each([
  [Array(41).fill(5), [40, 1]],
  [
    [4000, 3000, 3000, 7000, 1],
    [1, 2, 1, 1],
  ],
])('batches are bounded: %#', (lengths, sizes) => {
  const segments = lengths.map((length, id) => ({ id: String(id), text: 'x'.repeat(length) }));
  expect(batchSegments(segments).map((batch) => batch.length)).toEqual(sizes);
});
