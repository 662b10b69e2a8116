import { expect, test } from 'vitest';
import { picker, seeds } from '../../../test/support/cloudService/unsteady';
import type { BlurReason } from '../annotations';
import { escapeHtml } from '../export/richtext';
import type { Step } from '../records';
import type { CaptureDetails } from '.';
import { HiddenNames } from './hiddenNames';
import { clean } from './stepTitles';

const ROW = { x: 10, y: 10, width: 300, height: 30 };
const NEXT_ROW = { ...ROW, y: 40 };
const blur = (reason: BlurReason) =>
  ({ kind: 'blur', id: 'b', reason, x: 90, y: 14, width: 90, height: 22 }) as const;
const long = `${'Dear Marta, '.repeat(9)}yours`;

function step(title: string, element: CaptureDetails['element'], fields: Partial<Step> = {}): Step {
  return {
    ...{
      id: 'step',
      title,
      description: '',
      imagePath: 'a.png',
      originalImagePath: null,
      crop: null,
      click: { x: 20, y: 25 },
    },
    ...{ annotations: [blur('manual')], ocrText: 'Customers Patient ••••••••• Save', capture: { element } },
    ...fields,
  } as Step;
}

const hidden = (clicked: Step) => {
  const names = new HiddenNames([clicked]);
  const told = names.hide(clicked.title, clicked.id);
  expect(names.restore(told, clicked.title)).toBe(clicked.title);
  return told.replace(/\[\[hidden-\d+\]\]/g, '…');
};

const lindqvist = { name: 'Lindqvist,  Marta', controlType: 'ListItem', bounds: ROW };

test.each<[string, string, Step]>([
  ['the name of a row', 'Click "…"', step('Click "Lindqvist, Marta"', lindqvist)],
  ['a name without blanks around it', '…をクリック', step('Lindqvist, Martaをクリック', lindqvist)],
  [
    'long typed text, not the field',
    'Type "…" in "Patient"',
    step(`Type "${long.slice(0, 80)}" in "Patient"`, undefined, {
      capture: { element: { name: 'Patient', bounds: ROW }, typed: { text: long, secret: false } },
    }),
  ],
  [
    'the name beside a box',
    'Click "…"',
    step('Click "Marta"', { name: 'Marta', controlType: 'CheckBox', bounds: { ...ROW, width: 16 } }),
  ],
  [
    'the row that an icon is named after',
    'Click "…"',
    step('Click "Delete Kvist, Marta"', {
      name: 'Delete Kvist, Marta',
      bounds: { ...ROW, x: 400, width: 16 },
    }),
  ],
  [
    'a number like one in sight',
    'Click "…"',
    step('Click "Order 10234"', { name: 'Order 10234', bounds: ROW }, { ocrText: 'Order 10235' }),
  ],
  [
    'a name like one in sight',
    'Click "…"',
    step('Click "Müller, Eva"', { name: 'Müller, Eva', bounds: ROW }, { ocrText: 'Moller, Eva' }),
  ],
  ['a name with quotes', 'Click "…"', step('Click "Pub "Red Lion""', undefined, { capture: null })],
  [
    'a name that the end of a title has cut',
    'Open "…',
    step('Open "Marta Kvist, Long', { name: 'Marta Kvist, Long Street', bounds: ROW }),
  ],
  [
    'the name beside a button',
    'Click "Edit" beside "…"',
    step('Click "Edit" beside "Kvist, Marta"', { name: 'Edit', bounds: ROW }, { ocrText: 'Edit' }),
  ],
  [
    'one of several names',
    'In "Customers", open "…" and click "Save"',
    step('In "Customers", open "Li, Marta" and click "Save"', undefined, { capture: null }),
  ],
  ['a name of a control that was not kept', 'Open „…“', step('Open „Marta“', undefined, { capture: null })],
  [
    'a name on a picture that came later',
    'Click "…"',
    step('Click "Marta"', { name: 'Marta', bounds: NEXT_ROW }, { originalImagePath: 'b.png' }),
  ],
  [
    'an address that was blurred later',
    'Write to …',
    step('Write to m@post.test', undefined, { annotations: [blur('email')] }),
  ],
])('the AI is not told %s', (_, told, clicked) => {
  expect(hidden(clicked)).toBe(told);
  expect(hidden({ ...clicked, annotations: [] })).toBe(clicked.title);
});

test.each<[string, Step]>([
  ['in sight', step('Click "Save"', { name: 'Save', bounds: ROW })],
  [
    'misread in the row',
    step('Click "Löschen"', { name: 'Löschen', bounds: ROW }, { ocrText: 'Customers L6schen' }),
  ],
  [
    'what an icon does',
    step('Click "Open messages"', {
      name: 'Open messages',
      controlType: 'Button',
      bounds: { ...ROW, x: 400 },
    }),
  ],
  [
    'next to a hidden number',
    step('Click "Order 7"', { name: 'Order 7', bounds: ROW }, { ocrText: 'Order 7' }),
  ],
  ['of another row', step('Click "Löschen"', { name: 'Löschen', controlType: 'Button', bounds: NEXT_ROW })],
  [
    'masked by the capture',
    step('Click "Geprüft ••••"', { name: 'Geprüft ••••', bounds: ROW }, { annotations: [blur('email')] }),
  ],
])('the AI is told a name that is %s', (_, clicked) => {
  expect(hidden(clicked)).toBe(clicked.title);
});

test('a hidden name is hidden in all texts', () => {
  const clicked = step('Click "Marta"', { name: 'Marta', bounds: ROW });
  const edit = step('Click "Edit Marta"', { name: 'Edit Marta', bounds: NEXT_ROW }, { id: 'edit' });
  const names = new HiddenNames([clicked, edit]);
  const html = (name: string) => `<marta>${edit.title}</marta><a href="x.test/${name}">Open</a>`;
  expect(names.hide(html('Marta'), edit.id)).toBe(
    html('[[hidden-1]]').replace('Edit Marta', 'Edit [[hidden-1]]'),
  );
});

test.each([
  ['<strong>Kvist</strong>, Marta', '<strong>[[hidden-1]]</strong>, [[hidden-2]]'],
  ['Call <em>Marta&nbsp;Kvist</em>', 'Call <em>[[hidden-1]]</em>'],
  ['Tell MARTA KVIST.', 'Tell [[hidden-1]].'],
  ['Marta – Kvist: Öffne Marta Kvists Akte', '[[hidden-1]]: Öffne [[hidden-2]] Akte'],
  ['Open the file of Marta', 'Open the file of Marta'],
  ['See <a href="https://x.test/marta-kvist">this</a>', 'See <a href="https://x.test/[[hidden-1]]">this</a>'],
  ['Press Ctrl+P for Kvist, Marta 1957, Marta Kvist', 'Press Ctrl+P for [[hidden-1]], [[hidden-2]]'],
  ['If a <b then "Kvist, Marta"', 'If a <b then "[[hidden-1]]"'],
  ['If a <b then Kvist, Marta: "Hi"', 'If a <b then [[hidden-1]]: "Hi"'],
])('a hidden name is hidden in a text that writes it another way: %s', (text, told) => {
  const names = new HiddenNames([
    step('Open "Kvist, Marta 1957"', { name: 'Kvist, Marta 1957', bounds: ROW }),
  ]);
  expect(names.hide(text)).toBe(told);
  expect(names.restore(told, text)).toBe(text);
});

test.each([
  ['Kvist, Marta New Order', 'Create a New Order for Marta Kvist', 'Create a New Order for [[hidden-1]]'],
  ['Dr. KVIST, Marta', 'Tell Marta Kvist', 'Tell [[hidden-1]]'],
  ['van der Berg, Marta', 'Tell Marta van der Berg', 'Tell [[hidden-1]]'],
  ['greta lindholm', 'Tell LINDHOLM, GRETA', 'Tell [[hidden-1]]'],
  ['כהן, דוד', 'דוד כהן', '[[hidden-1]]'],
  ['Sign in', 'How to sign in', 'How to sign in'],
  ['Sales Order Brandt', 'New sales order', 'New sales order'],
])('of the hidden "%s", the AI is told what another picture shows, and common words', (name, text, told) => {
  const shown = step('Open', undefined, { id: 'shown', annotations: [], ocrText: 'New Order' });
  const names = new HiddenNames([step(`Open "${name}"`, { name, bounds: ROW }), shown]);
  expect(names.hide(text)).toBe(told);
});

test('a hidden name is hidden in the address of a link, which stays whole', () => {
  const steps = ['Kvist & Märta, #1', 'Kvist'].map((name) => step(`Click "${name}"`, { name, bounds: ROW }));
  const names = new HiddenNames(steps);
  for (const encode of [encodeURI, encodeURIComponent]) {
    const link = `<a href="https://x.test/${encode('Kvist & Märta, #1')}">Open</a>`;
    const told = names.hide(link);
    expect(told).not.toMatch(/Kvist|rta/);
    expect(names.restore(told.replaceAll('"', "'"), link)).toBe(link.replaceAll('"', "'"));
  }
});

test('a title that quotes other controls does not hide them everywhere', () => {
  const names = new HiddenNames([step('Open "Marta" and click "Apply"', { name: 'Marta', bounds: ROW })]);
  expect(names.hide('Marta, Apply')).toBe('[[hidden-1]], Apply');
});

test('what was typed is hidden everywhere, also where only the title still has it', () => {
  const capture = { element: { name: 'Patient', bounds: ROW }, typed: { text: null, secret: false } };
  const names = new HiddenNames([step('Type "Marta" in "Patient"', undefined, { capture })]);
  expect(names.hide('Click "Open chart of Marta" in "Patient"')).toBe(
    'Click "Open chart of [[hidden-1]]" in "Patient"',
  );
});

test.each(['[[hidden-1]]', '[ Hidden-1 ]', 'hidden_1', '[[hidden 1]]', '\\[\\[hidden-1\\]\\]'])(
  'an answer with %s brings a name back only where it stood',
  (placeholder) => {
    const names = new HiddenNames([step('Click "Marta"', { name: 'Marta', bounds: ROW })]);
    names.hide('Marta');
    const texts = ['Click "Marta"', ''].map((original) => names.restore(`Open ${placeholder}`, original));
    expect(texts).toEqual(['Open "Marta"', 'Open …']);
  },
);

test('a name does not come back as that of another customer', () => {
  const rows = ['Kvist, Marta 1957', 'Kvist, Marta Li', 'Kvist, Marta 1960'];
  const names = new HiddenNames(rows.map((name) => step(`Open "${name}"`, { name, bounds: ROW })));
  const [first, second] = rows.map((name) => names.hide(name));
  expect(names.restore(`${first} ${second}`, `Open "${rows[2]}"`)).toBe('… …');
});

test('a name comes back as its text wrote it', () => {
  const name = 'Dr. Kvist, Marta';
  const rows = [name, 'Marta Kvist Dr'].map((row) => step(`Open "${row}"`, { name: row, bounds: ROW }));
  const names = new HiddenNames(rows);
  const description = '<p>Marta Kvist pays on Monday</p>';
  expect([names.hide(`Open "${name}"`), names.hide(description)]).toHaveLength(2);
  expect(names.restore('<p>On Monday, [[hidden-1]] pays</p>', description)).toBe(
    '<p>On Monday, Marta Kvist pays</p>',
  );
});

test.each([
  ['Open [[hidden-1]].', 'Open "Marta".'],
  ["Open '[[hidden-1]]'", 'Open "Marta"'],
  ['Open &quot;[[hidden-1]]&quot;', 'Open "Marta"'],
  ['CRM「[[hidden-1]]」を開く', 'CRM「Marta」を開く'],
  ['Open [[hidden-1]]\'s mail, then "Edit [[hidden-1]]"', 'Open "Marta"\'s mail, then "Edit Marta"'],
  ['In "Customers", open [[hidden-1]] and click "Edit"', 'In "Customers", open "Marta" and click "Edit"'],
  ['Öffne „[[hidden-1]]“', 'Öffne „Marta“'],
  ['Open x.test/[[hidden-1]]/files.', 'Open "x.test/Marta/files".'],
  ['Open Invoice_[[hidden-1]].pdf', 'Open "Invoice_Marta.pdf"'],
  ['Öffne „Rechnung_[[hidden-1]].pdf“', 'Öffne „Rechnung_Marta.pdf“'],
  ['「x.test/[[hidden-1]]」を開いて「Mail」', '「x.test/Marta」を開いて「Mail」'],
  ['Open C:\\Users\\[[hidden-1]]\\Mail', 'Open "C:\\Users\\Marta\\Mail"'],
])('a name that only its quotes tell comes back in quotes: %s', (answer, title) => {
  const clicked = step('Click "Marta"', undefined, { capture: null });
  const names = new HiddenNames([clicked]);
  names.hide(clicked.title, clicked.id);
  expect(names.restore(answer, clicked.title)).toBe(title);
  expect(hidden({ ...clicked, title })).not.toContain('Marta');
});

test('a name that also stood without quotes gets none', () => {
  const clicked = step('Click "Marta"', undefined, { capture: null });
  const description = 'Select "Marta", and file Invoice_Marta.pdf';
  const names = new HiddenNames([clicked]);
  expect(names.restore(names.hide(description), description)).toBe(description);
});

const PARTS = ['1', 'hidden', '[', ']', '$&', '\\', '"', '<b>', '&amp;', '&', 'Marta', 'Li', '😀', ' '];

test.each(seeds(20))('no hidden name is told, and titles come back as they were (seed %i)', (seed) => {
  const pick = picker(seed);
  const nameOf = () => Array.from({ length: 3 }, () => pick(PARTS)).join('');
  const steps = Array.from({ length: 6 }, (_, at) => {
    const name = `${nameOf()} Kvist${at}`;
    return {
      ...step(`Click "${clean(name)}"`, { name, bounds: ROW }),
      id: `${at}`,
      description: escapeHtml(name),
    };
  });
  const names = new HiddenNames(steps);
  for (const each of steps) {
    const told = names.hide(each.title, each.id);
    expect(told + names.hide(each.description)).not.toContain('Kvist');
    expect(names.restore(told, each.title)).toBe(each.title);
  }
});
