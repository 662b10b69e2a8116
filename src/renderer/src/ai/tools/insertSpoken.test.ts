import { getSchema } from '@tiptap/core';
import { EditorState, TextSelection } from '@tiptap/pm/state';
import { expect, test } from 'vitest';
import { extensions } from '@/components/richText/extensions';
import { insertSpoken } from './insertSpoken';

const schema = getSchema(extensions);

// "|" marks the place, or both ends of the selection, that was dictated at; "^" is the cursor.
// Without a mark, the whole text has been rewritten since.
test.each([
  ['Say hel|^', 'Say helSPOKEN ^'],
  ['Say |well^ then', 'Say SPOKEN well^ then'],
  ['Say |hel|^lo', 'Say SPOKEN ^lo'],
  ['Say hel|lo^', 'Say hello^ SPOKEN '],
  ['Say hel|lo^ there', 'Say hello^ SPOKEN there'],
  ['Say hel|lo, and^', 'Say hello SPOKEN, and^'],
  ['Say hel|lo-there^ now', 'Say hello-there^ SPOKEN now'],
  ['Say e|-mail now^', 'Say e-mail SPOKEN now^'],
  ['Say e|-^', 'Say e-^ SPOKEN '],
  ['你好|世界^', '你好SPOKEN 世界^'],
  ['Say hel^', 'Say hel^ SPOKEN '],
])('dictated at “%s”, the text becomes “%s”', (marked, expected) => {
  const [places, text] = [marked.replace('^', ''), marked.replaceAll('|', '')];
  const doc = schema.node('doc', null, schema.node('paragraph', null, schema.text(text.replace('^', ''))));
  const selection = TextSelection.create(doc, 1 + text.indexOf('^'));
  const { tr } = EditorState.create({ doc, selection });
  const from = 1 + places.indexOf('|');
  const to = Math.max(from, places.lastIndexOf('|'));
  insertSpoken(tr, { from, to, changed: false }, 'SPOKEN');
  expect(tr.insertText('^').doc.textContent).toBe(expected);
});
