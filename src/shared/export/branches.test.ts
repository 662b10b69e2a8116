import { expect, it } from 'vitest';
import { branchCondition, branchSentence } from './branches';

it.each([
  ['You see an error', 'If you see an error'],
  ['if Windows asks to restart:', 'If Windows asks to restart'],
  ['Nothing happens.', 'If nothing happens'],
  ['A window opens,', 'If a window opens'],
  ['IT answers', 'If IT answers'],
])('"%s" reads "%s"', (label, condition) => expect(branchCondition(label)).toBe(condition));

it.each([
  [null, 'If done, you’re done.'],
  [{ id: 'a', number: '7', title: 'Fix it' }, 'If done, go to step 7: Fix it.'],
  [{ id: 'a', number: '7', title: '' }, 'If done, go to step 7.'],
  [{ id: 'a', number: '', title: 'Part two' }, 'If done, go to “Part two”.'],
])('leads to %o', (target, sentence) => expect(branchSentence({ label: 'done', target })).toBe(sentence));
