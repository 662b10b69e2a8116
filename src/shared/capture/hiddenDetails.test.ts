import { expect, test } from 'vitest';
import type { Step } from '../records';
import type { CaptureDetails } from '.';
import { withoutHiddenDetails } from './hiddenDetails';

const FIELD = { name: 'Full name', bounds: { x: 10, y: 10, width: 200, height: 30 } };
const BLUR = { kind: 'blur', id: 'b', reason: 'manual', x: 12, y: 14, width: 90, height: 22 } as const;
const step = (fields: Partial<Step>) =>
  ({
    ...{ title: '', description: '', imagePath: 'a.png', originalImagePath: null },
    ...{ annotations: [], crop: null, ocrText: null },
    ...fields,
  }) as Step;
const hiding = step({ annotations: [BLUR], capture: { element: FIELD } });

test.each([
  ['not on its picture', 'http://shop.example/done?n=Marta+Lindqvist&e=1', 'Thank you', false],
  ['hidden in the address bar', 'https://www.shop.example/done?n=Ada', 'shop.example/done?n=•••', false],
  ['in sight', 'https://www.shop.example/orders/1l0', '••• (i) shop.example/orders/110', true],
])('once a guide hides something, an address that is %s goes along: %s, %s, %s', (_, url, ocrText, kept) => {
  const later = step({ ocrText, capture: { url } });
  expect(withoutHiddenDetails([hiding, later])(later)?.url).toBe(kept ? url : undefined);
  expect(withoutHiddenDetails([later], true)(later)?.url).toBe(kept ? url : undefined);
  expect(withoutHiddenDetails([later])(later)?.url).toBe(url);
});

const typed = { text: 'Marta Lindqvist', secret: false };

test.each<[string, CaptureDetails]>([
  ['that was clicked', { element: { ...FIELD, name: 'Lindqvist, Marta' } }],
  ['that was typed', { element: FIELD, typed }],
])('of an address in sight with a word of a hidden name %s only the site goes along', (_, capture) => {
  const [url, ocrText] = ['https://crm.test/record?name=Lindqvist', 'crm.test/record?name=Lindqvist'];
  const later = step({ ocrText, capture: { url } });
  const named = step({ annotations: [BLUR], capture });
  const removed = step({ imagePath: null, originalImagePath: 'a.png', capture });
  for (const tell of [withoutHiddenDetails([named, later]), withoutHiddenDetails([removed, later], true)])
    expect(tell(later)?.url).toBe('https://crm.test');
});

test.each([
  ['in the crop', { element: FIELD }, { x: 0, y: 0, width: 220, height: 50 }, true],
  ['that the crop leaves out', { element: FIELD }, { x: 0, y: 60, width: 220, height: 50 }, false],
  ['in an unknown place', {}, { x: 0, y: 0, width: 220, height: 50 }, false],
])('text typed %s goes along: %o, %o, %s', (_, capture, crop, kept) => {
  // Without the places of its words, the text may be what was cropped away.
  const [title, ocrText] = ['Type "Marta Lindqvist"', 'Full name Marta Lindqvist'];
  const cropped = step({ title, crop, ocrText, capture: { ...capture, typed } });
  expect(withoutHiddenDetails([cropped])(cropped)?.typed?.text).toBe(kept ? typed.text : null);
});

test.each([
  ['whole', 'Search ward 4, Marta Lindqvist', true],
  ['only with its end', 'Search Lindqvist', false],
])('typed text that its field shows %s goes along: %s, %s', (_, ocrText, kept) => {
  const search = { ...FIELD, bounds: { x: 300, y: 10, width: 90, height: 20 } };
  const typing = step({ ocrText, capture: { element: search, typed } });
  expect(withoutHiddenDetails([hiding, typing])(typing)?.typed?.text).toBe(kept ? typed.text : null);
});

test.each([
  ['is told by its step', { title: 'Click "Edit Ada Kvist"' }, true],
  ['names what is hidden', { title: 'Change the record' }, false],
  ['is told by a step without its picture', { title: 'Click "Edit Ada Kvist"', imagePath: null }, true],
  [
    'is told in formatted text',
    { description: '<p>Click Edit <strong>Ada</strong> Kvist</p>', imagePath: null },
    true,
  ],
  ['is only in the address of a link', { description: '<a href="/ada/kvist">Edit</a>' }, false],
  ['was on a picture that is gone', { title: 'Edit Kvist, Ada', imagePath: null }, false],
  ['was on an earlier picture', { title: 'Edit Kvist, Ada', originalImagePath: 'b.png' }, false],
])('an icon whose name %s: %o, goes along: %s', (_, fields, kept) => {
  const icon = { name: 'Edit Ada Kvist', bounds: { x: 300, y: 10, width: 20, height: 20 } };
  const clicked = step({ ocrText: 'Full name •••', capture: { element: icon }, ...fields });
  expect(withoutHiddenDetails([hiding, clicked])(clicked)?.element?.name).toBe(kept ? icon.name : undefined);
});

test.each([{ imagePath: null }, { originalImagePath: 'b.png' }])(
  'a control of a picture that is gone is not named: %o',
  (fields) => {
    const clicked = step({ capture: { element: FIELD }, ...fields });
    expect(withoutHiddenDetails([clicked])(clicked)?.element?.name).toBeUndefined();
  },
);
