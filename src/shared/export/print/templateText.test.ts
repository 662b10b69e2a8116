import { expect, it } from 'vitest';
import { templateText } from './templateText';

const values = { Owner: '', Revision: '<2>' };

it.each([
  ['Owner: [[Owner]]', 'Owner: '],
  ['[[Owner]] · Rev. [[Revision]]', ' · Rev. &lt;2&gt;'],
  ['[[Page]] · Text', '[[Page]] · Text'],
  ['One\n\nTwo', 'One<br><br>Two'],
])('%j prints %j', (text, printed) => expect(templateText(text, values)).toBe(printed));
