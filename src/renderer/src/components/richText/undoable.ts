import type { Node } from '@tiptap/pm/model';
import { WORDS } from './pairs';
import { changesIn, move, type Places, type Range, slackOf } from './places';

/**
 * Moves each change out of what undo deletes, where that leads to the same text: "b " behind "a " is the same as " b"
 * behind "a".
 */
export function besideUndone(places: Places, text: string, next: string, undone: readonly Range[]): Places {
  const moved = [...places];
  const isInWord = (text: string, place: number) =>
    text.slice(place - 1, place + 1).match(WORDS)?.length === 1;
  const risk = (place: number) =>
    // Between two ranges, it stays, but may lose its blank or line break.
    2 * undone.filter(({ from, to }) => from < place && place < to).length +
    Number(undone.some(({ from }) => from === place) && undone.some(({ to }) => to === place));

  for (const change of changesIn(places, next.length)) {
    const { from, to, nowFrom, nowTo } = change;
    const [first, last] = slackOf(change, moved, text, next);
    const riskAt = (by: number) => risk(from + by) + (from < to ? risk(to + by) : 0);
    const cutsWord = (by: number) =>
      [from, to].some((at) => isInWord(text, at + by)) ||
      [nowFrom, nowTo].some((at) => isInWord(next, at + by));
    let best = 0;
    for (let by = last; by >= first; by--) if (riskAt(by) < riskAt(best) && !cutsWord(by)) best = by;
    move(change, best, moved);
  }
  return moved;
}

interface Piece {
  nowFrom: number;
  nowTo: number;
}

const BLANK = /[\s\uE000-\uF8FF]/u;

/**
 * Undo deletes a range with all that came into it, or nothing when its tags no longer match. Of such a range, only the
 * words of its longest piece stay undoable; the rest counts as written elsewhere.
 */
export function keepWhole(places: Places, next: Node, text: string, undone: readonly Range[]): Places {
  const kept = [...places];
  const isWhole = ({ nowFrom, nowTo }: Piece) => next.resolve(nowFrom).depth === next.resolve(nowTo).depth;
  const size = ({ nowFrom, nowTo }: Piece) => nowTo - nowFrom;
  for (let isDone = false; !isDone; ) {
    isDone = true;
    for (const { from, to } of undone) {
      const pieces: Piece[] = [];
      for (const place of kept.slice(from, to)) {
        if (place < 0) continue;
        const last = pieces.at(-1);
        if (last?.nowTo === place) last.nowTo++;
        else pieces.push({ nowFrom: place, nowTo: place + 1 });
      }
      if (pieces.length === 0 || (pieces.length === 1 && isWhole(pieces[0]!))) continue;
      isDone = false;
      for (const piece of pieces) {
        while (size(piece) > 0 && BLANK.test(text[piece.nowFrom]!)) piece.nowFrom++;
        while (size(piece) > 0 && BLANK.test(text[piece.nowTo - 1]!)) piece.nowTo--;
      }
      const longest = pieces.reduce((best, piece) => (size(piece) > size(best) ? piece : best));
      const isKept = (place: number) => isWhole(longest) && longest.nowFrom <= place && place < longest.nowTo;
      for (let at = from; at < to; at++) if (!isKept(kept[at]!)) kept[at] = -1;
    }
  }
  return kept;
}
