import { expect, it, vi } from 'vitest';
import type { Ref } from '../accessibility/bus';
import { FollowedText } from './followedText';

const FIELD: Ref = [':1.5', '/field'];

/** What the program tells: "+3x" inserts x at the place 3, "-0:5" takes away 5 letters from the place 0. */
function told(followed: FollowedText, ...changes: string[]): void {
  for (const change of changes) {
    const [, sign, at, content] = /^([+-])(\d)(.*)$/.exec(change)!;
    const detail = sign === '+' ? 'insert' : 'delete';
    const length = sign === '+' ? content!.length : Number(content!.slice(1));
    followed.hear({ source: FIELD, name: 'TextChanged', detail, value: Number(at), length, content });
  }
}

it.each([
  ['letters at the end', 'Ad', 'll', ['+2a', '+3!'], 'Ada!'],
  ['letters over the selected text', 'old', 'll', ['-0:3', '+0n', '+1o'], 'no'],
  ['letters over a text with the same first one', 'old', 'll', ['-1:2', '+1n'], 'on'],
  ['a letter taken back', '', 'lle', ['+0a', '+1b', '-1:1'], 'a'],
  ['a text that was sent off', '', 'll', ['+0h', '+1i', '-0:2'], 'hi'],
  ['a text that was answered in place', '', 'll', ['+01', '+1!', '-0:2', '+01', '-0:1', '+01'], '1!'],
  ['a number that a button of its field changed', '', 'll', ['+08', '+10', '-0:-1', '+081'], '80'],
  ['a text whose parts tell of their own letters', '', 'll', ['+0\ufffc'], 'other'],
  ['a text that was taken back whole', '', 'le', ['+0h', '-0:1'], ''],
])('%s', async (_, before, keys, changes, expected) => {
  const followed = new FollowedText(FIELD, before);
  for (const key of keys) followed.expect(key === 'e' ? 'eraser' : 'letter');
  told(followed, ...changes);
  await expect(followed.complete('other')).resolves.toBe(expected);
});

it('knows a text that was corrected after it had replaced one with the same first letter', async () => {
  const followed = new FollowedText(FIELD, 'old');
  const answers = ['-1:2', '+1n', '-1:1', '+1k'];
  for (const answer of answers) {
    followed.expect(answer === '-1:1' ? 'eraser' : 'letter');
    told(followed, answer);
  }
  await expect(followed.complete('other')).resolves.toBe('ok');
});

it('knows a text that was sent off after a button wrote into the field', async () => {
  const followed = new FollowedText(FIELD, '');
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() - 1000);
  told(followed, '+09');
  clock.mockRestore();
  for (let key = 0; key < 2; key++) followed.expect('letter');
  told(followed, '+1^', '+29', '-0:3', '+0387420489');
  expect(followed.wasSentOff).toBe(true);
  await expect(followed.complete('other')).resolves.toBe('9^9');
});

it('never takes a part of the text for the whole', async () => {
  const followed = new FollowedText(FIELD, '');
  for (let key = 0; key < 3; key++) followed.expect('letter');
  await expect(followed.complete('other')).resolves.toBe('other');
  told(followed, '+04', '+11');
  await expect(followed.complete('other')).resolves.toBeNull();
  setTimeout(() => told(followed, '+21'), 50);
  await expect(followed.complete('other')).resolves.toBe('411');
});
