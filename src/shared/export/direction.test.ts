import { expect, it } from 'vitest';
import { direction } from './direction';
import { testDocument } from './testGuide';

it.each([
  ['Reset a password', 'Click "אישור"', 'ltr'],
  ['איפוס סיסמה', 'לחץ על "Save"', 'rtl'],
  ['SAP: כיצד לאשר חשבונית', 'פתח את הלקוח', 'rtl'],
  ['إعادة تعيين كلمة المرور', '', 'rtl'],
  ['2026', '', 'ltr'],
])('reads “%s” as its letters are read', (title, step, expected) => {
  const doc = testDocument([{ id: '1', title: step }]);
  expect(direction({ ...doc, title })).toBe(expected);
});
