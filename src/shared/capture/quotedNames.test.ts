import { expect, test } from 'vitest';
import { quotedNames } from './quotedNames';

test.each([
  ['Click "Marta"', ['Marta']],
  ['In "Customers", open “Li, Marta” and click "Save".', ['Customers', 'Li, Marta', 'Save']],
  ['Gib „Marta" in "Name" ein', ['Marta', 'Name']],
  ['Klicken Sie auf „Marta“ und »Speichern«', ['Marta', 'Speichern']],
  ['Cliquer sur « Marta », puis «OK»', ['Marta', 'OK']],
  ['Cliquer sur “ Marta ”', ['Marta']],
  ['Klicka på ”Marta” och ”Spara”', ['Marta', 'Spara']],
  ['点击“Marta”按钮', ['Marta']],
  ['CRM「Marta」を開く', ['Marta']],
  ['Click "!Marta"', ['!Marta']],
  ['「Marta」をクリック', ['Marta']],
  ['Click "Pub "Red Lion""', ['Pub "Red Lion"']],
  ['Click "Firma "Adler" GmbH" twice', ['Firma "Adler" GmbH']],
  ['Click "24" TV – Marta Kvist"', ['24" TV – Marta Kvist']],
  ['Click "Customers » Marta Kvist"', ['Customers » Marta Kvist']],
  ['Open the 24" screen', []],
  ['Open "Marta Kvist, Long', ['Marta Kvist, Long']],
  ['Open "Pub "Red Li', ['Pub "Red Li']],
])('%s', (title, names) => {
  expect(quotedNames(title).map(({ name }) => name)).toEqual(names);
});
