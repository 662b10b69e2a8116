import { expect, test } from 'vitest';
import type { Step } from '../records';
import type { CaptureDetails } from '.';
import { detailsForOthers, lacksName, textForOthers, titleForAi } from './forOthers';

const ROW = { x: 10, y: 10, width: 300, height: 30 };
const PAGE = { app: 'chrome', window: 'Keller, Anna – Clinic', url: 'https://clinic.example/?name=Keller' };
const CUSTOMER = { name: 'Keller, Anna', controlType: 'ListItem', bounds: ROW };
const FIELD = { name: 'Patient', controlType: 'Edit', bounds: ROW };
const typed = { text: 'Keller', secret: false };

const blur = (x: number, y: number) =>
  ({ kind: 'blur', id: 'b', reason: 'manual', x, y, width: 90, height: 22 }) as const;
const OVER = { annotations: [blur(20, 14)] };
const BELOW = { annotations: [blur(20, 37)] };
const BESIDE = { annotations: [blur(60, 14)] };
const REPLACED = { imagePath: 'b.png', originalImagePath: 'a.png' };

const step = (title: string, capture: CaptureDetails | null, fields: Partial<Step> = {}) =>
  ({
    ...{ title, capture, imagePath: 'a.png', originalImagePath: null, annotations: [], crop: null },
    ...{ click: { x: 30, y: 25 }, ...fields },
  }) as unknown as Step;

const clicked = (fields: Partial<Step>) =>
  step('Click "Keller, Anna"', { ...PAGE, element: CUSTOMER }, fields);

test.each<[string, Step, (string | undefined)[], string]>([
  ['in sight', clicked({}), ['Keller, Anna', PAGE.window, PAGE.url], 'Click "Keller, Anna"'],
  ['under a blur', clicked(OVER), [undefined, undefined, undefined], 'Click "…"'],
  ['above a blur', clicked(BELOW), ['Keller, Anna', undefined, undefined], 'Click "Keller, Anna"'],
  [
    'outside the crop',
    clicked({ crop: { x: 0, y: 60, width: 400, height: 90 } }),
    [undefined, undefined, undefined],
    'Click "…"',
  ],
  [
    'on a picture that was replaced, and told by the title',
    clicked(REPLACED),
    ['Keller, Anna', undefined, undefined],
    'Click "Keller, Anna"',
  ],
  [
    'on a picture that was removed',
    { ...clicked(REPLACED), imagePath: null, title: 'Open the record' },
    [undefined, undefined, undefined],
    'Open the record',
  ],
])('a name %s', (_, given, details, title) => {
  const { element, window, url, app } = detailsForOthers(given)!;
  expect([element!.name, window, url]).toEqual(details);
  expect([app, element!.bounds]).toEqual(['chrome', ROW]);
  expect(titleForAi(given)).toBe(title);
});

test('a field keeps its name, and only what was typed there is left out', () => {
  const typing = step('Type "Keller" in "Patient"', { element: FIELD, typed }, OVER);
  expect(detailsForOthers(typing)).toEqual({ element: FIELD, typed: { text: null, secret: false } });
  expect(titleForAi(typing)).toBe('Type "…" in "Patient"');
});

test('the name beside a box is hidden by a blur that leaves the box in sight', () => {
  const box = { ...CUSTOMER, controlType: 'CheckBox', bounds: { ...ROW, width: 16 } };
  expect(detailsForOthers(step('', { element: box }, BESIDE))!.element!.name).toBeUndefined();
  expect(detailsForOthers(step('', { element: { ...box, controlType: 'Button' } }, BESIDE))).toEqual({
    element: { ...box, controlType: 'Button' },
  });
});

test('a name that only the title has is hidden where the click was', () => {
  expect(titleForAi(step('Öffne „Keller, Anna“', null, OVER))).toBe('Öffne „…“');
  expect(titleForAi(step('Öffne „Keller, Anna“', null, { annotations: [blur(90, 200)] }))).toContain(
    'Keller',
  );
});

test.each([
  ['Click "…"', true],
  ['Open ... in the list', true],
  ['Choose "Save as…"', false],
  ['Choose "Export..." in the menu', false],
])('%s lacks a name: %s', (title, lacks) => expect(lacksName(title)).toBe(lacks));

test('of the recognised text, others get what is in sight', () => {
  const words = ['Patient', 'Keller'].map((text, at) => ({
    text,
    x: 10 + at * 90,
    y: 10,
    width: 80,
    height: 16,
  }));
  const ocr = { ocrText: 'Patient Keller', ocrWords: [{ text: 'Patient Keller', words }] };
  const crop = { x: 0, y: 0, width: 95, height: 60 };
  expect(textForOthers({ ...ocr, annotations: [], crop: null })).toEqual(ocr);
  expect(textForOthers({ ...ocr, annotations: [], crop }).ocrText).toBe('Patient ••••••');
  expect(textForOthers({ ...ocr, ocrWords: null, annotations: [], crop }).ocrText).toBeNull();
});
