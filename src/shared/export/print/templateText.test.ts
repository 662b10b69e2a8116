import { expect, it } from 'vitest';
import { designText } from './templateText';

const values = { Owner: '', Revision: '2', Doc_Number: ' ' };

it.each([
  ['Owner: [[Owner]]', ''],
  ['[[Doc_Number]] · Rev. [[Revision]]', 'Rev. 2'],
  ['Document\n[[Owner]]\nRev. [[Revision]] [[Owner]]', 'Document\nRev. 2 '],
  ['[[Unknown]] · Text', '[[Unknown]] · Text'],
  ['One\n\nTwo', 'One\n\nTwo'],
])('%j prints %j', (text, printed) => expect(designText(text, values)).toBe(printed));
