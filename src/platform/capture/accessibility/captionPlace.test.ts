import { expect, test } from 'vitest';
import type { PhysicalRect } from '../../types';
import { captionDistance, captionsOf, isInLine, textBehind, textsOfLine } from './captionPlace';

const KINDS: Record<string, string> = {
  '[]': 'Edit',
  '[0]': 'Spinner',
  '[v]': 'ComboBox',
  '[ok]': 'Button',
  '[x]': 'CheckBox',
  '[x Every]': 'CheckBox',
  '[         ]': 'Pane',
};

/** The caption of the last control in a line such as "Name []", whose words are ten pixels wide for each letter. */
function captionIn(line: string): string {
  let x = 0;
  const parts = line.split(/ (?=\[)|(?<=\]) /).map((text) => {
    const place = { x, y: 0, width: 10 * text.length, height: 20 };
    x += place.width + 5;
    return { text, place, kind: KINDS[text] };
  });
  const control = parts.pop()!;
  const texts = parts
    .filter(({ kind }) => !kind)
    .map(({ text, place }) => ({
      text,
      place,
      distance: captionDistance(control.place, place)!,
      isInLine: isInLine(place, control.place),
    }));
  const others = parts.flatMap(({ kind, place }) => (kind ? [{ kind, place }] : []));
  return captionsOf({ kind: control.kind!, place: control.place }, texts, others)[0]?.text ?? '';
}

test.each([
  ['Name []', 'Name'],
  ['Size: [0] x [0]', 'Size:'],
  ['Remove after [0] days [0]', 'Remove after'],
  ['Size: [] x []', 'Size:'],
  ['From [] to []', ''],
  ['[] [         ] X []', 'X'],
  ['Height [0] [v]', ''],
  ['Given: [] Surname: []', 'Surname:'],
  ['Search [] in [v]', ''],
  ['Status: [v] [v]', ''],
  ['Save as [] [v]', ''],
  ['Phone [v] []', 'Phone'],
  ['Port [0] []', ''],
  ['File [] [ok]', ''],
  ['Hear [x] Save [x]', 'Save'],
  ['[x] Hear [x]', ''],
  ['[x] Size []', 'Size'],
  ['Group [x Every] [0]', ''],
  ['Starts [] []', 'Starts'],
  ['Starts [] [         ] []', ''],
])('in the line “%s” the caption of the last control is “%s”', (line, caption) => {
  expect(captionIn(line)).toBe(caption);
});

test('the caption of a field stands above it without anything between', () => {
  const place = (y: number, height: number) => ({ x: 0, y, width: 100, height });
  const [field, above] = [place(45, 20), place(0, 20)];
  const caption = { text: 'Name', place: above, distance: captionDistance(field, above)!, isInLine: false };
  const captionBelow = (kind: string, height: number) =>
    captionsOf({ kind: 'Edit', place: field }, [caption], [{ kind, place: place(21, height) }])[0]?.text;
  expect(captionBelow('Separator', 1)).toBe('Name');
  expect(captionBelow('Pane', 22)).toBeUndefined();
});

test('a text above a field belongs to the control beside it', () => {
  const line = (x: number, y: number) => ({ x, y, width: 60, height: 20 });
  const [field, text] = [line(0, 25), line(0, 0)];
  const captionBeside = (kind: string, x: number, width = 60, words = 'Mode') => {
    const caption = { text: words, place: text, distance: captionDistance(field, text)!, isInLine: false };
    const part = { kind, place: { ...line(x, 0), width } };
    return captionsOf({ kind: 'Edit', place: field }, [caption], [part])[0]?.text;
  };
  expect(captionBeside('CheckBox', 130)).toBe('Mode');
  expect(captionBeside('CheckBox', 130, 20)).toBeUndefined();
  expect(captionBeside('Button', 65)).toBeUndefined();
  expect(captionBeside('Button', 65, 20)).toBe('Mode');
  expect(captionBeside('Button', 65, 60, 'Mode:')).toBe('Mode:');
  expect(captionBeside('RadioButton', 130)).toBeUndefined();
  expect(captionBeside('Spinner', -65)).toBeUndefined();
  expect(captionBeside('ComboBox', -65)).toBeUndefined();
});

test('a text is the caption of the control to which it stands nearest', () => {
  const place = (y: number) => ({ x: 0, y, width: 60, height: 20 });
  const captionBelow = (knob: number) => {
    const [field, text] = [place(70), place(40)];
    const caption = { text: 'Pitch', place: text, distance: captionDistance(field, text)!, isInLine: false };
    return captionsOf({ kind: 'Spinner', place: field }, [caption], [{ kind: 'Pane', place: place(knob) }])[0]
      ?.text;
  };
  expect([20, 10].map(captionBelow)).toEqual([undefined, 'Pitch']);
});

test('a caption above its field begins where the field does, or a little before', () => {
  const text = { x: 0, y: 0, width: 360, height: 20 };
  const isAbove = (x: number) => captionDistance({ x, y: 40, width: 84, height: 15 }, text) !== null;
  expect([0, 20, 276].map(isAbove)).toEqual([true, true, false]);
});

test('in a toolbar, each field has a caption of its own', () => {
  const place = (x: number) => ({ x, y: 0, width: 60, height: 24 });
  const [caption, zoom, field] = [place(0), place(65), place(130)];
  const texts = [{ text: 'Zoom', place: caption, distance: 70, isInLine: true }];
  const captionIn = (inToolbar: boolean) =>
    captionsOf({ kind: 'Edit', place: field }, texts, [{ kind: 'ComboBox', place: zoom }], inToolbar)[0]
      ?.text;
  expect([false, true].map(captionIn)).toEqual(['Zoom', undefined]);
});

test('a caption before its field stands at the same height', () => {
  const field = { x: 100, y: 0, width: 80, height: 24 };
  const isBeside = (y: number) => captionDistance(field, { x: 0, y, width: 60, height: 18 }) !== null;
  expect([-6, 0, 8, 14].map(isBeside)).toEqual([false, true, true, false]);
});

test('of several labels tied to a field, those in its line count', () => {
  const place = (y: number) => ({ x: 0, y, width: 100, height: 20 });
  const texts = ['Cue mode', 'Intro start'];
  expect(textsOfLine(place(0), texts, [place(0), place(30)])).toEqual(['Cue mode']);
  expect(textsOfLine(place(60), texts, [place(0), place(30)])).toEqual(texts);
});

test('the box of a caption may reach beneath its field', () => {
  const caption = { x: 0, y: 0, width: 300, height: 20 };
  expect(captionDistance({ x: 100, y: 0, width: 200, height: 20 }, caption)).not.toBeNull();
  expect(captionDistance({ x: 100, y: 0, width: 100, height: 20 }, caption)).toBeNull();
});

test.each([
  [[{ x: 12, width: 422 }], undefined],
  [[{ x: 60, width: 120 }], 'Notes are shared'],
  [[{ x: 440, width: 200 }], 'Notes are shared'],
  [
    [
      { x: 12, width: 422 },
      { x: 12, width: 850 },
    ],
    'Notes are shared',
  ],
])('beside other fields at %j, the text before a field tells “%s”', (others, caption) => {
  const [field, text] = [440, 12].map((x) => ({ x, y: 60, width: 422, height: 20 })) as [
    PhysicalRect,
    PhysicalRect,
  ];
  const parts = others.map((place, row) => ({
    kind: 'Edit',
    place: { ...place, y: 100 + 30 * row, height: 20 },
  }));
  const told = {
    text: 'Notes are shared',
    place: text,
    distance: captionDistance(field, text)!,
    isInLine: true,
  };
  expect(captionsOf({ kind: 'Edit', place: field }, [told], parts)[0]?.text).toBe(caption);
});

test('a text above several fields is the caption of the first one', () => {
  const [text, first, second] = [
    { x: 0, y: 0, width: 300, height: 20 },
    { x: 0, y: 25, width: 140, height: 20 },
    { x: 150, y: 25, width: 150, height: 20 },
  ] as const;
  const captionOf = (field: PhysicalRect, other: PhysicalRect) => {
    const caption = { text: 'Street', place: text, distance: captionDistance(field, text)!, isInLine: false };
    return captionsOf({ kind: 'Edit', place: field }, [caption], [{ kind: 'Edit', place: other }])[0]?.text;
  };
  expect([captionOf(first, second), captionOf(second, first)]).toEqual(['Street', undefined]);
});

test('the text behind a box is its own, but not that of the last of several boxes', () => {
  const part = (x: number, width: number, isText = false) => ({
    isText,
    place: { x, y: 0, width, height: 20 },
  });
  const [first, second, text] = [part(0, 20), part(20, 20), part(50, 90, true)];
  expect(textBehind(second.place, [second, text])).toBe(text);
  expect(textBehind(second.place, [first, second, text])).toBeNull();
});
