import { expect, test } from 'vitest';
import type { DocumentBlock } from './document';
import { draftFromDocument } from './draftFromDocument';
import { splitTitle } from './splitTitle';

/** "#" starts a heading, "+" and "++" an ordered item, "*" a bullet, "=" a caption; a number is a picture. */
function block(line: string | number): DocumentBlock {
  if (typeof line === 'number') return { kind: 'image', image: line };
  const [, mark = '', text = ''] = /^(?:([#+*=]+) )?(.*)$/s.exec(line)!;
  if (mark[0] === '#') return { kind: 'heading', level: mark.length, text };
  if (mark === '=') return { kind: 'para', text, html: `<p>${text}</p>`, caption: true };
  const list = mark ? { ordered: mark[0] === '+', level: mark.length - 1 } : undefined;
  return { kind: 'para', text, html: `<p>${text}</p>`, list };
}

const draft = (lines: (string | number)[], title = '') =>
  draftFromDocument({ title, blocks: lines.map(block), images: [] }, 'File');

const LONG = 'x'.repeat(95);
const NEARLY_FULL = 'y'.repeat(70);

test.each([
  {
    name: 'a procedure',
    lines: [
      0,
      '### Small',
      '## Prepare',
      1,
      '+ Open it.',
      2,
      '* a',
      '* b',
      '++ Look:',
      'Step 2: Close\n',
      3,
      4,
    ],
    steps: [
      '# Prepare',
      'Screenshot 1',
      'Open it 2 <ul><li><p>a</p></li><li><p>b</p></li></ul>',
      '> Look',
      'Close 3',
      'Close (continued) 4',
    ],
  },
  {
    name: 'notes',
    lines: ['Note: early', '1. Go', 'Warning:', 'Hot', 'Tip – Wait', 'Important: Stop'],
    intro: '<p>Note: early</p>',
    steps: ['Go warning:Hot success:Wait error:Stop'],
  },
  {
    name: 'contents, an overview and numbered headings',
    lines: ['## Contents', '1. One', 0, '## Overview', '+ Why', '## 1. One', '### 1.1 Two', '## Overview'],
    intro: '<ul><li><p>Why</p></li></ul>',
    steps: ['One', '> Two', '# Overview'],
  },
  {
    name: 'contents in any language, but not a list of measures',
    lines: [
      '## Inhalt',
      '1. Los ........ 1',
      '2. Halt . . . . . . 2',
      '## 1. Los',
      '## Werte',
      'M8 ...... 25',
    ],
    steps: ['Los', '# Werte <p>M8 ...... 25</p>'],
  },
  {
    name: 'numbers without a blank',
    lines: ['99. Wait', '100.Do it', '3.5 litres', '2.exe', '10.点击'],
    steps: ['Wait', 'Do it <p>3.5 litres</p><p>2.exe</p>', '点击'],
  },
  { name: 'headings only', lines: ['## One', 'Text', '## Two'], steps: ['One <p>Text</p>', 'Two'] },
  {
    name: 'prose, whose text stays with the picture below it',
    lines: ['Hello', 'First', 0, 'Port: 25', 'Second', LONG, 1, `Go on. ${LONG}`, 2, 'Done', 'Bye'],
    intro: '<p>Hello</p>',
    steps: [
      'First 0',
      `Second 1 <p>Port: 25</p><p>${LONG}</p>`,
      `Go on 2 <p>${LONG}</p><p>Done</p><p>Bye</p>`,
    ],
  },
  {
    name: 'prose between a logo and a closing word',
    lines: [0, 'Open it.', 1, 'Close it.', 2, 'Bye'],
    steps: ['Open it 1', 'Close it 2 <p>Bye</p>'],
  },
  {
    name: 'prose, whose first caption is no introduction',
    lines: ['Hello', '1 Open it.', 0, '2 Close it.', 1],
    intro: '<p>Hello</p>',
    steps: ['Open it 0', 'Close it 1'],
  },
  {
    name: 'prose, whose numbers belong to its sentences',
    lines: ['1 lamp is on.', 0, '12.50 Euro are paid.', 1, '2 minutes later it ends.', 2],
    steps: ['1 lamp is on 0', '12.50 Euro are paid 1', '2 minutes later it ends 2'],
  },
  {
    name: 'text above each picture, with what explains the picture before',
    lines: ['## One', 'a', 0, '= Figure', 'Tip: x', 'b', 'Tip: y', 1, 'c', 2, '## Two', 3, 'd', 4],
    steps: [
      'One 0 <p>a</p><p>Figure</p> success:x',
      'One (continued) 1 <p>b</p> success:y',
      'One (continued) 2 <p>c</p>',
      'Two 3',
      'Two (continued) 4 <p>d</p>',
    ],
  },
  {
    name: 'text below each picture',
    lines: ['## One', 0, 'a', 1, 'b', '= Figure'],
    steps: ['One 0 <p>a</p>', 'One (continued) 1 <p>b</p><p>Figure</p>'],
  },
  {
    name: 'text below each picture, after an introduction',
    lines: ['1. Go', 'Intro', 0, 'a', 1, 'b', 2, 'c'],
    steps: ['Go 0 <p>Intro</p><p>a</p>', 'Go (continued) 1 <p>b</p>', 'Go (continued) 2 <p>c</p>'],
  },
  {
    name: 'text above each picture and a closing word, where most sections have none',
    lines: ['## One', 'a', 0, 'b', 1, '## Two', 'c', 2, 'd', 3, '## Three', 'e', 4, 'f', 5, 'Bye'],
    steps: [
      'One 0 <p>a</p>',
      'One (continued) 1 <p>b</p>',
      'Two 2 <p>c</p>',
      'Two (continued) 3 <p>d</p>',
      'Three 4 <p>e</p>',
      'Three (continued) 5 <p>f</p><p>Bye</p>',
    ],
  },
  {
    name: 'numbered figures below their pictures, and text above them',
    lines: ['1. Go', 'a', 0, '图1', 'b', 1, 'Abbildung 2: B', 'see Figure 3', 2, 'Figure 3'],
    steps: [
      'Go 0 <p>a</p><p>图1</p>',
      'Go (continued) 1 <p>b</p><p>Abbildung 2: B</p>',
      'Go (continued) 2 <p>see Figure 3</p><p>Figure 3</p>',
    ],
  },
  {
    name: 'pictures without titles of their own',
    lines: ['## Look', 0, 1, 'Press it.', 2, '1. Go'],
    steps: ['# Look', 'Screenshot 0', 'Screenshot 1', 'Press it 2', 'Go'],
  },
  {
    name: 'a title that stops growing',
    lines: [`1. ${NEARLY_FULL}`, 0, 1, 2],
    steps: [`${NEARLY_FULL} 0`, `${NEARLY_FULL} (continued) 1`, `${NEARLY_FULL} (continued) 2`],
  },
])('$name', ({ lines, intro = '', steps }) => {
  const made = draft(lines);
  const outline = made.steps.map(({ section, depth, title, image, html, notes }) =>
    [
      section ? '#' : depth ? '>' : '',
      title,
      image,
      html,
      ...notes.map(({ type, text }) => `${type}:${text}`),
    ]
      .filter((part) => part !== '' && part !== null)
      .join(' '),
  );
  expect([made.introHtml, outline]).toEqual([intro, steps]);
});

test('prose whose text stands below its pictures titles them with it', () => {
  const { steps } = draft(['# Setup', 0, '1 Open it.', 'Port: 25', 1, '= Figure', '2 Close it.']);
  expect(steps.map(({ title, image, html }) => [title, image, html])).toEqual([
    ['Open it', 0, '<p>Port: 25</p>'],
    ['Close it', 1, '<p>Figure</p>'],
  ]);
});

test.each([
  [['## setup', '1. Go'], 'Setup', 'Setup', 1],
  [[' ', '# Setup', '1. Go'], '', 'Setup', 1],
  [[0, '# Setup', '1. Go'], '', 'File', 2],
  [['# Setup', 0, '1. Go', 1], '', 'Setup', 2],
  [['# Setup', '1. Go'], 'Other', 'Other', 2],
])('the title of %j with the property "%s"', (lines, property, title, steps) => {
  expect(draft(lines, property)).toMatchObject({ title, steps: { length: steps } });
});

test('a long line is split at its first sentence, or else cut at a word', () => {
  expect(splitTitle(`Open it. ${LONG}`)).toEqual({ title: 'Open it', rest: LONG });
  const line = `${NEARLY_FULL}, and in the ${LONG}`;
  expect(splitTitle(line)).toEqual({ title: `${NEARLY_FULL}…`, rest: line });
});
