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
