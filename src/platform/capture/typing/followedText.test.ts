import { expect, it } from 'vitest';
import { FollowedText, typedPart } from './followedText';

it('keeps the part that was typed apart in a long text with many changes', async () => {
  let text = 'Dear !';
  const followed = new FollowedText(async () => ({ text, hasParts: false }));
  await followed.complete('');
  const letter = 'sir '.repeat(200).trimEnd();
  for (const [at, typed] of Array.from(letter).entries()) {
    text = `Dear ${letter.slice(0, at + 1)}!`;
    followed.apply({ at: 5 + at, removed: 0, added: [typed] }, typed);
  }
  expect(typedPart((await followed.complete('sir'))!)).toBe(letter);
});

it('knows that an editor has changed whose paragraphs tell of it', async () => {
  let text = 'Dear Ada';
  const followed = new FollowedText(async () => ({ text, hasParts: true }));
  await followed.complete('');
  expect(followed.hasChanged).toBe(false);
  text = 'Dear Ada, hello';
  followed.noteChange();
  expect(followed.hasChanged).toBe(true);
  expect(typedPart((await followed.complete('hello'))!)).toBe(', hello');
});

it.each([
  ['laid out anew', 'Ada', false],
  ['replaced', 'Eva', true],
])('knows whether a text has changed that was %s', async (_, after, hasChanged) => {
  let text = 'Ada';
  const followed = new FollowedText(async () => ({ text, hasParts: false }));
  await followed.complete('');
  text = after;
  followed.apply({ at: 0, removed: 3, added: [] }, 'x');
  followed.apply({ at: 0, removed: 0, added: [...after] }, 'x');
  expect(followed.hasChanged).toBe(hasChanged);
});

/** Browsers tell of the letters in brackets that they became the next ones: all that differs. */
it.each([
  ['over a text', '+[34 688 901 223]', '34 612 99 88 77', '+34 612 99 88 77'],
  ['over a text with the same first word', 'I[t is late]', ' have one', 'I have one'],
  ['over a word', 'Ask M[artin] today', 'aria', 'Maria'],
  ['over a number, pasted', 'Call +34 (612) 9[01] 223 now', '98', '+34 (612) 998 223'],
  ['over a sentence without blanks', '你好。客[户名单]。谢谢', '人到了', '客人到了'],
  ['in front of a word', 'Dear H[]ans', 'err H', 'Herr '],
  ['in front of a number', '+[]49 171 2345678', '34 61299,+', '+34 61299,+49 171 2345678'],
  ['between words', 'Dear Ada[], thanks', ' and Eve', ' and Eve'],
  ['at the end, with the same last word', 'Call back[]', ' or write back', ' or write back'],
  ['after a blank that the page writes anew', 'Dear[\u00a0]', ' Ada', ' Ada'],
  ['not at all, but taken away', 'Dear A[da]', '', ''],
])('knows what was typed %s', async (_, marked, added, typed) => {
  const [head, old, tail] = marked.split(/[[\]]/) as [string, string, string];
  let text = head + old + tail;
  const followed = new FollowedText(async () => ({ text, hasParts: false }));
  await followed.complete('');
  text = head + added + tail;
  followed.apply({ at: head.length, removed: old.length, added: [...added] }, added.slice(-1));
  expect(typedPart((await followed.complete(''))!)).toBe(typed);
});
