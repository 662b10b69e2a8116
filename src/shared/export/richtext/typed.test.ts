import { expect, test } from 'vitest';
import { picker } from '../../../../test/support/cloudService/unsteady';
import { htmlToBlocks, htmlToText, richFromTyped, sanitizeHtml, tokenize } from '.';

const PIECES =
  '<b> </b> <i </p> <p> <br> <!-- --> </pre> <pre> <script> &lt; & " > < <ul><li> word 5<6'.split(' ');

test('whatever is typed stands there as typed, and no element of any text stays open', () => {
  for (let seed = 0; seed < 500; seed += 1) {
    const pick = picker(seed);
    const text = Array.from({ length: 8 }, () => pick(PIECES)).join(' ');
    const typed = `Write ${text}`;
    const html = richFromTyped(typed);
    expect(htmlToText(sanitizeHtml(html))).toBe(typed);
    expect(htmlToBlocks(html).map(({ runs }) => runs)).toEqual([[{ text: typed }]]);

    const open = new Map<string, number>();
    for (const token of tokenize(sanitizeHtml(text))) {
      if (token.kind === 'text' || token.tag === 'br' || token.tag === 'p') continue;
      open.set(token.tag, Math.max(0, (open.get(token.tag) ?? 0) + (token.kind === 'open' ? 1 : -1)));
    }
    expect(
      [...open].filter(([, count]) => count > 0),
      text,
    ).toEqual([]);
  }
});
