import { getSchema } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { expect, test } from 'vitest';
import { picker } from '../../../../../test/support/cloudService/unsteady';
import { extensions } from './extensions';
import { withBoth } from './withBoth';

const schema = getSchema(extensions);

/** Each part is a word, or the end of a line. */
function textOf(parts: readonly string[]): Node {
  const lines = parts.join(' ').split('/');
  const line = (words: string) => schema.node('paragraph', null, words ? [schema.text(words)] : []);
  return schema.node('doc', null, lines.map(line));
}

test.each(Array.from({ length: 300 }, (_, at) => at + 1))(
  'a text has what two people changed in different places, in whatever order (seed %i)',
  (seed) => {
    const pick = picker(seed);
    const part = () => pick(['to', 'to', 'too', 'a', '/']);
    const part4 = () => [part(), part(), part(), part()].slice(pick([0, 1, 2, 3, 4]));
    const [start, before, between, after, end] = [part4(), part4(), part4(), part4(), part4()] as const;
    const mark = (name: string) => [name, ...part4(), name];
    const [own, other] = [mark('own'), mark('other')];
    const text = (first: string[], second: string[]) =>
      textOf([...start, ...first, 'x', ...between, 'y', ...second, ...end]);
    const base = text(before, after);
    const both = text(own, other);
    expect(withBoth(base, text(own, after), text(before, other))?.eq(both)).toBe(true);
    expect(withBoth(base, text(before, other), text(own, after))?.eq(both)).toBe(true);
    expect(withBoth(base, text(own, after), text(other, after))).toBeNull();
  },
);
