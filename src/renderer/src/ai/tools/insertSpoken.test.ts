import { getSchema } from '@tiptap/core';
import { EditorState, TextSelection } from '@tiptap/pm/state';
import { expect, test } from 'vitest';
import { extensions } from '@/components/richText/extensions';
import { insertSpoken } from './insertSpoken';

const schema = getSchema(extensions);

// "|" marks the place, or both ends of the selection, that was dictated at; "^" is the cursor.
test.each([
  ['Say hel|^', 'Say helSPOKEN ^'],
  ['Say |well^ then', 'Say SPOKEN well^ then'],
  ['Say |hel|^lo', 'Say SPOKEN ^lo'],
  ['Say hel|lo^', 'Say hello^ SPOKEN '],
  ['Say hel|lo^ there', 'Say hello^ SPOKEN there'],
  ['Say hel|lo, and^', 'Say hello SPOKEN, and^'],
  ['你好|世界^', '你好SPOKEN 世界^'],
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
