import { describe, expect, test } from 'vitest';
import { noApproval } from '../../approval';
import { defaultStepSettings } from '../../defaults';
import { outlineOf } from '../../testTree';
import { sanitizePackage } from './sanitizePackage';

const NOW = '2024-05-06T07:08:09.000Z';

const packageOf = (steps: unknown[], guide: object = {}) => sanitizePackage({ guide, steps }, NOW);
const stepOf = (step: object) => packageOf([{ id: 'a', ...step }]).steps[0]!;

test.each([[null], [[]], [{}], [{ guide: {} }], [{ guide: [], steps: [] }]])(
  'without a guide or steps it is refused: %j',
  (input) => expect(() => sanitizePackage(input)).toThrow('This guide file is damaged'),
);

test('an empty package is an empty guide', () => {
  const { guide, steps } = packageOf([]);
  expect(guide).toMatchObject({
    title: 'Untitled',
    tags: [],
    folderPath: [],
    createdAt: NOW,
    updatedAt: NOW,
  });
  expect(guide.id).toMatch(/^g-\w+/);
  expect(steps).toEqual([]);
});

test('a guide keeps what it is, not what people did with it elsewhere', () => {
  const { guide } = packageOf([], {
    id: 'one',
    title: ' Setup ',
    tags: ['  two \n words ', ' ', 7, 'x'.repeat(50)],
    folderPath: ['Sales\u0007', '', 'EMEA'],
    createdAt: '2020-01-02',
    updatedAt: '1970-01-01T00:00:00Z',
    settings: {
      reusable: true,
      placeholders: [{ key: 'Team', value: 'Ops' }, { key: 'no spaces' }, 'x'],
      published: { notion: { id: 'page' } },
      approval: { ...noApproval, status: 'approved' },
      unknown: 1,
    },
  });
  expect(guide).toMatchObject({
    id: 'one',
    title: 'Setup',
    tags: ['two words', 'x'.repeat(40)],
    folderPath: ['Sales', 'EMEA'],
    createdAt: '2020-01-02T00:00:00.000Z',
    updatedAt: NOW,
  });
  expect(guide.settings).toMatchObject({
    reusable: true,
    placeholders: [{ key: 'Team', value: 'Ops' }],
    published: {},
    approval: noApproval,
  });
  expect(guide.settings).not.toHaveProperty('unknown');
});

test('a step of nothing but wrong values is an empty step', () => {
  const wrong = {
    title: 7,
    status: 'lost',
    skipped: 1,
    imagePath: 'x'.repeat(201),
    crop: { x: 1, width: 0 },
  };
  const settings = { textBlocks: 'x', frame: { style: 'gold' }, imageLook: [], branches: 5, sharedFrom: {} };
  const more = { click: { x: '1', y: 2 }, capture: 'x', ocrWords: [{ text: 'a' }], deletedAt: 'soon' };
  expect(stepOf({ ...wrong, ...more, annotations: {}, settings })).toMatchObject({
    title: '',
    status: 'none',
    skipped: false,
    imagePath: null,
    crop: null,
    click: null,
    annotations: [],
    capture: null,
    ocrWords: null,
    deletedAt: null,
    settings: defaultStepSettings,
  });
});

test('settings and details are kept within their bounds', () => {
  const word = { text: 'Save', x: 1, y: 2, width: 3, height: 4 };
  const step = stepOf({
    title: 'x'.repeat(3000),
    settings: {
      imageLook: { brightness: 9, contrast: 0.5 },
      frame: { style: 'border', padding: -3 },
      focusedViewSettings: { scale: 0.5, x: 4 },
      branches: [{ id: 'yes', target: 'a' }, null, { label: 'No' }],
    },
    capture: {
      app: 'Mail',
      element: { name: 'Send', isInPage: false },
      typed: { text: 'hi', endKey: 'escape' },
      more: 1,
    },
    ocrWords: [{ text: 'Save', words: [word, { text: 'no place' }, 'x'] }],
  });
  expect(step.title).toHaveLength(2000);
  expect(step.settings).toMatchObject({
    imageLook: { brightness: 4, contrast: 0.5, saturation: 1 },
    frame: { style: 'border', padding: 0, radius: 1.2 },
    focusedViewSettings: { scale: 1, x: 4, y: null },
    branches: [
      { id: 'yes', label: '', target: 'a' },
      { id: 'br-1', label: 'No', target: 'end' },
    ],
  });
  expect(step.capture).toEqual({
    app: 'Mail',
    element: { name: 'Send', controlType: '', isInPage: false },
    typed: { text: 'hi', secret: false },
  });
  expect(step.ocrWords).toEqual([{ text: 'Save', words: [word] }]);
});

test('text under a blur stays out', () => {
  const word = { text: 'Save', x: 10, y: 10, width: 40, height: 10, letters: [10, 20, 30, 40] };
  const blur = { id: 'b', kind: 'blur', x: 30, y: 0, width: 40, height: 40, reason: 'manual' };
  const given = { ocrText: 'Save', annotations: [blur] };
  const hidden = { text: 'Sa••', words: [{ ...word, text: 'Sa••' }] };
  expect(stepOf({ ...given, ocrWords: [{ text: 'Save', words: [word] }] })).toMatchObject({
    ocrText: 'Sa••',
    ocrWords: [hidden],
  });
  expect(stepOf(given).ocrText).toBe('•');
});

describe('annotations', () => {
  const box = { id: 'b', kind: 'blur', x: 1, y: 2, width: 30, height: 40, reason: 'manual' };
  const kept = (annotation: unknown) => stepOf({ annotations: [annotation, box] }).annotations;

  test('one that can be drawn stays as it is', () => {
    const pen = { id: 'p', kind: 'pen', points: [1, 2, 3, 4], style: { strokeWidth: 2, stroke: '#fff' } };
    expect(kept(pen)).toEqual([pen, box]);
  });

  const text = { ...box, kind: 'text', text: 'Hi', textStyle: { fontSize: 12 } };
  test.each<[string, unknown]>([
    ['of an unknown kind', { ...box, kind: 'sticker' }],
    ['without an id', { ...box, id: 5 }],
    ['with a text for a number', { ...box, x: '10' }],
    ['with nothing for a number', { ...box, width: null }],
    ['far outside', { ...box, x: 2_000_000 }],
    ['with an endless list', { ...box, more: Array(5001).fill(0) }],
    ['nested too deep', { ...box, more: [[[[[[]]]]]] }],
    ['without its parts', { id: 'p', kind: 'pen' }],
    ['no record', 'blur'],
  ])('one %s goes alone', (_what, annotation) => expect(kept(annotation)).toEqual([box]));

  test('long texts are cut, and names that break whoever reads the record are left out', () => {
    const hostile = JSON.parse('{"__proto__":{"x":1},"toString":1}');
    const [mark] = kept({ ...text, text: 'x'.repeat(30_000), textStyle: { fontSize: 12, color: hostile } });
    expect(mark).toMatchObject({ text: 'x'.repeat(20_000) });
    expect(`${(mark as { textStyle: { color: unknown } }).textStyle.color}`).toBe('[object Object]');
  });
});

describe('the tree of steps', () => {
  const tree = (steps: object[]) => {
    const sanitised = packageOf(steps).steps;
    return outlineOf(sanitised, (id) => id);
  };

  test('missing parents and circles end at the top level', () => {
    expect(
      tree([
        { id: 'A', parentId: 'B' },
        { id: 'B', parentId: 'A' },
        { id: 'F', parentId: 'C' },
        { id: 'C', parentId: 'C' },
        { id: 'D', parentId: 'X' },
        { id: 'E', parentId: 'D' },
      ]),
    ).toBe('A(B) C(F) D(E)');
  });

  test('a repeated id is renewed, and the children stay with its first bearer', () => {
    const { steps } = packageOf([{ id: 'A' }, { id: 'A' }, 'no step', { parentId: 'A' }]);
    expect(new Set(steps.map(({ id }) => id)).size).toBe(3);
    expect(steps.map(({ parentId, orderIndex }) => [parentId, orderIndex])).toEqual([
      [null, 0],
      [null, 1],
      ['A', 3],
    ]);
  });

  test('no step has more than 30 ancestors, and no more than 5000 steps come in', () => {
    const chain = Array.from({ length: 6000 }, (_, at) => ({ id: `${at}`, parentId: `${at + 1}` }));
    const { steps } = packageOf(chain);
    expect(steps).toHaveLength(5000);
    const byId = new Map(steps.map((step) => [step.id, step]));
    const depth = (id: string | null): number => (id ? 1 + depth(byId.get(id)!.parentId) : 0);
    expect(Math.max(...steps.map(({ parentId }) => depth(parentId)))).toBe(30);
  });
});
