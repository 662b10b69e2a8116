import { expect, test } from 'vitest';
import { fromFabric } from './fromFabric';
import { fromFolge } from './fromFolge';

const size = { width: 100, height: 50 };
const stepOf = (step: object) => fromFolge({}, [step as never], [], () => size).steps[0]!;

test('a guide keeps its source id, its placeholders and its times', () => {
  const guide = {
    id: 'copy',
    sourceGuideId: 'first',
    title: '  ',
    isFavorited: 1,
    settings: '{"placeholders":[{"key":"Team","value":"Ops"},{"key":"a b"}]}',
    createdAt: 86_400_000,
    updatedAt: '2024-01-02T03:04:05Z',
  };
  expect(fromFolge(guide, [], ['Sales'], () => null).guide).toMatchObject({
    id: 'first',
    title: 'Imported guide',
    isFavorite: true,
    tags: ['folge'],
    folderPath: ['Sales'],
    settings: { placeholders: [{ key: 'Team', value: 'Ops' }] },
    createdAt: '1970-01-02T00:00:00.000Z',
    updatedAt: '2024-01-02T03:04:05.000Z',
  });
});

test('a step keeps what Folge noted of it', () => {
  const settings = {
    forceToANewPage: true,
    textblocks: [{ type: 'warning', position: 'before-title', description: '<p>Mind <b>the</b> gap</p>' }],
    captureMeta: { name: 'Save', role: 'button' },
  };
  const step = stepOf({
    id: 's',
    orderId: 4,
    hidden: 1,
    path: 'C:\\shots\\1.png',
    cropped_data: '{"x":1.006,"y":2,"width":30,"height":40}',
    settings: JSON.stringify(settings),
    markedToDelete: true,
    updatedAt: '2024-01-02T03:04:05Z',
  });
  expect(step).toMatchObject({
    id: 's',
    orderIndex: 4,
    skipped: true,
    imagePath: 'C:\\shots\\1.png',
    crop: { x: 1.01, y: 2, width: 30, height: 40 },
    settings: {
      forceNewPage: true,
      textBlocks: [{ type: 'warning', position: 'before-title', description: 'Mind the gap' }],
    },
    capture: { element: { name: 'Save', controlType: 'button' } },
    deletedAt: '2024-01-02T03:04:05.000Z',
  });
});

test.each([
  ['inside', { x: 10, y: 20 }, { x: 10, y: 20 }],
  ['below the screenshot', { x: 10, y: 60 }, null],
  ['nowhere', null, null],
])('a click %s', (_where, interaction, click) => {
  expect(stepOf({ path: '1.png', interaction }).click).toEqual(click);
});

const box = { left: 10, top: 20, width: 30, height: 40, scaleX: 2 };

test.each<[string, object, object]>([
  ['an ellipse', { ...box, type: 'circle' }, { kind: 'ellipse', x: 10, y: 20, width: 60, height: 40 }],
  [
    'a clicked place',
    { ...box, type: 'ellipse', customArg1: 'markClickObject', originX: 'center', originY: 'center' },
    { kind: 'click-marker', x: 10, y: 20, size: 60, shape: 'circle' },
  ],
  [
    'a rectangle',
    { ...box, type: 'rect', stroke: '#12345', fill: 'rgba(0, 0, 0, 0)', strokeWidth: 1 },
    { kind: 'rect', style: { stroke: '#ef4444', fill: 'none', strokeWidth: 1 } },
  ],
  ['a blur', { ...box, type: 'blurredRect', customArg2: 'pixel' }, { kind: 'blur', mode: 'pixelate' }],
  [
    'a mouse pointer',
    { left: 5, top: 6, type: 'image', customType: 'markCursor', customArg1: 'macHand' },
    { kind: 'cursor', x: 5, y: 6, cursor: 'mac-hand' },
  ],
  [
    'an arrow drawn backwards',
    {
      ...box,
      scaleX: 1,
      type: 'arrow',
      x1: -15,
      y1: -20,
      x2: 15,
      y2: 20,
      drawReverseArrow: true,
      strokeWidth: 1,
    },
    { kind: 'arrow', x1: 40, y1: 60, x2: 10, y2: 20, heads: 'end', style: { strokeWidth: 2 } },
  ],
  ['a line', { type: 'line', x1: 0, y1: 0, x2: 9, y2: 9 }, { kind: 'arrow', heads: 'none' }],
  [
    'a step number',
    {
      ...box,
      type: 'group',
      customType: 'stepNumber',
      objects: [
        { type: 'rect', fill: '#123456' },
        { type: 'text', text: ' 12.' },
      ],
    },
    {
      kind: 'badge',
      x: 40,
      y: 40,
      size: 60,
      value: 12,
      shape: 'square',
      color: '#123456',
      textColor: '#ffffff',
    },
  ],
  [
    'a text',
    { ...box, type: 'i-text', text: 'Hi', fontSize: 10, scaleY: 2, fontWeight: 700, textAlign: 'right' },
    { kind: 'text', text: 'Hi', textStyle: { fontSize: 20, bold: true, align: 'right' } },
  ],
])('%s becomes a mark', (_what, object, mark) => {
  expect(fromFabric([object])).toMatchObject([mark]);
});

test('drawings come as a list, in a record or as text; others are left out', () => {
  const objects = [{ ...box, type: 'rect' }, { type: 'path' }, { type: 'text', text: '' }, 7];
  for (const stored of [objects, { objects }, JSON.stringify({ objects })])
    expect(fromFabric(stored).map(({ kind }) => kind)).toEqual(['rect']);
  expect(fromFabric('no JSON')).toEqual([]);
});
