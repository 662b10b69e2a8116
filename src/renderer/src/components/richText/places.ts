import type { Node } from '@tiptap/pm/model';
import { isWord, pairs, WORDS } from './pairs';

/** Where each character of a text stands in the next one; -1 when it is gone. */
export type Places = number[];

export interface Range {
  from: number;
  to: number;
}

/** What differs between two characters that stay: a range of the text and of the next one. */
export interface Change extends Range {
  nowFrom: number;
  nowTo: number;
}

const FIRST_TAG = 0xe000;

/** A document with one character for each of its places. A tag is a private one, by its node's type. */
export function flat(doc: Node): string {
  const types = Object.keys(doc.type.schema.nodes);
  const inside = (node: Node): string =>
    node.children
      .map((child) => {
        const tag = FIRST_TAG + 2 * types.indexOf(child.type.name);
        const start = String.fromCharCode(tag);
        if (child.isLeaf) return child.text ?? start;
        return start + inside(child) + String.fromCharCode(tag + 1);
      })
      .join('');
  return inside(doc);
}

export function changesIn(places: Places, nextSize: number): Change[] {
  const changes: Change[] = [];
  let [from, nowFrom] = [0, 0];
  for (const [to, nowTo] of [...places, nextSize].entries()) {
    if (nowTo < 0) continue;
    if (from < to || nowFrom < nowTo) changes.push({ from, to, nowFrom, nowTo });
    [from, nowFrom] = [to + 1, nowTo + 1];
  }
  return changes;
}

const replaces = ({ from, to, nowFrom, nowTo }: Change) => from < to && nowFrom < nowTo;

/** How far a change can move and lead to the same text: "b " behind "a " is the same as " b" behind "a". */
export function slackOf(change: Change, places: Places, text: string, next: string): [number, number] {
  const { from, to, nowFrom, nowTo } = change;
  let [first, last] = [0, 0];
  if (replaces(change)) return [first, last];
  while (places[from + first - 1] === nowFrom + first - 1 && text[to + first - 1] === next[nowTo + first - 1])
    first--;
  while (places[to + last] === nowTo + last && text[from + last] === next[nowFrom + last]) last++;
  return [first, last];
}

const moved = ({ from, to, nowFrom, nowTo }: Change, by: number): Change => ({
  from: from + by,
  to: to + by,
  nowFrom: nowFrom + by,
  nowTo: nowTo + by,
});

export function move({ from, to, nowFrom, nowTo }: Change, by: number, places: Places): void {
  for (let at = -1; at >= by; at--) {
    places[from + at] = -1;
    places[to + at] = nowTo + at;
  }
  for (let at = 0; at < by; at++) {
    places[to + at] = -1;
    places[from + at] = nowFrom + at;
  }
}

interface Part {
  word: string;
  at: number;
}

const partsOf = (text: string): Part[] =>
  Array.from(text.matchAll(WORDS), (match) => ({ word: match[0], at: match.index }));

/** Finds the same words, blanks and tags, in their order. */
export function wordPlaces(text: string, next: string): Places {
  const [old, now] = [partsOf(text), partsOf(next)];
  const isSame = (part: Part, next: Part) => part.word === next.word;
  const likeness = (part: Part, next: Part) => (!isSame(part, next) ? 0 : isWord(part.word) ? 5 : 1);
  const places: Places = new Array(text.length).fill(-1);
  for (const [index, nowIndex] of pairs(old, now, isSame, likeness))
    for (let letter = 0; letter < old[index]!.word.length; letter++)
      places[old[index]!.at + letter] = now[nowIndex]!.at + letter;

  // A word that was joined to a new one may have been taken for a new one too.
  const changes = changesIn(places, next.length);
  for (const [index, change] of changes.entries()) {
    const [first, last] = slackOf(change, places, text, next);
    const [before, behind] = [changes[index - 1], changes[index + 1]];
    const joins = (start: Change, end: Change) => {
      const both = { from: start.from, to: end.to, nowFrom: start.nowFrom, nowTo: end.nowTo };
      const [same, rest] = edgesOf(both, text, next);
      return same + rest === Math.min(both.to - both.from, both.nowTo - both.nowFrom);
    };
    if (before && replaces(before) && change.from + first === before.to) {
      if (joins(before, moved(change, first))) move(change, first, places);
    } else if (behind && replaces(behind) && change.to + last === behind.from)
      if (joins(moved(change, last), behind)) move(change, last, places);
  }
  return places;
}

/** How many letters are the same at the start and the end of a change. */
function edgesOf({ from, to, nowFrom, nowTo }: Change, text: string, next: string): [number, number] {
  const most = Math.min(to - from, nowTo - nowFrom);
  let same = 0;
  while (same < most && text[from + same] === next[nowFrom + same]) same++;
  let rest = 0;
  while (rest < most - same && text[to - 1 - rest] === next[nowTo - 1 - rest]) rest++;
  return [same, rest];
}

/** Adds the letters that stay at both ends of a change. */
export function withLetters(
  places: Places,
  text: string,
  next: string,
  isKept = (_rest: string) => true,
): Places {
  const found = [...places];
  for (const change of changesIn(places, next.length)) {
    const { from, to, nowFrom, nowTo } = change;
    let [same, rest] = edgesOf(change, text, next);
    if (!isKept(text.slice(from + same, to - rest) + next.slice(nowFrom + same, nowTo - rest))) continue;
    for (; same > 0; same--) found[from + same - 1] = nowFrom + same - 1;
    for (; rest > 0; rest--) found[to - rest] = nowTo - rest;
  }
  return found;
}
