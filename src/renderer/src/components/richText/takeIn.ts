import { undo } from '@tiptap/pm/history';
import { type Node, type ResolvedPos, Slice } from '@tiptap/pm/model';
import { type EditorState, TextSelection, type Transaction } from '@tiptap/pm/state';
import { Mapping, ReplaceStep, StepMap } from '@tiptap/pm/transform';
import { isWord, WORDS } from './pairs';
import { changesIn, flat, type Places, type Range, withLetters, wordPlaces } from './places';
import { besideUndone, keepWhole } from './undoable';

/** Replaces the whole document, but moves places as told: words keep theirs when only the tags around them change. */
class Arrival extends ReplaceStep {
  constructor(
    doc: Node,
    next: Node,
    private readonly moved: StepMap,
  ) {
    super(0, doc.content.size, new Slice(next.content, 0, 0));
  }

  override getMap(): StepMap {
    return this.moved;
  }
}

/** The text when everything is undone, and what is deleted on the way: a range for each step. */
function undoAll(state: EditorState): { text: string; ranges: Range[] } {
  const ranges: Range[] = [];
  const undone = new Mapping();
  const apply = (undoing: Transaction) => {
    const applied = state.applyTransaction(undoing);
    for (const map of applied.transactions.flatMap((tr) => tr.mapping.maps)) {
      const back = undone.invert();
      map.forEach((from, to) => {
        if (from < to) ranges.push({ from: back.map(from, 1), to: back.map(to, -1) });
      });
      undone.appendMap(map);
    }
    state = applied.state;
  };
  while (undo(state, apply));
  return { text: flat(state.doc), ranges };
}

const wordsIn = (text: string) => text.match(WORDS)?.filter(isWord) ?? [];

/** First what comes in, then what goes: so a place between both can be on either side. */
function stepsFor(doc: Node, next: Node, places: Places, undone: readonly Range[]): Arrival[] {
  const [added, deleted]: [number[], number[]] = [[], []];
  let shift = 0;
  const isUndone = (place: number) => undone.some(({ from, to }) => from < place && place < to);
  for (const { from, to, nowFrom, nowTo } of changesIn(places, next.content.size)) {
    let at = from;
    while (at < to && isUndone(at)) at++;
    const size = nowTo - nowFrom;
    if (size > 0) added.push(at, 0, size);
    if (from < at) deleted.push(from + shift, at - from, 0);
    shift += size;
    if (at < to) deleted.push(at + shift, to - at, 0);
  }
  return [new Arrival(doc, next, new StepMap(added)), new Arrival(next, next, new StepMap(deleted))];
}

/** Shows a text that was changed elsewhere. Undo leaves what came in, and the cursor stays behind the same letter. */
export function takeIn(tr: Transaction, next: Node, state: EditorState): void {
  const { doc, selection } = tr;
  if (doc.eq(next)) return;
  const [text, nextText] = [flat(doc), flat(next)];
  // A word that was only cut off or joined to another one is still the same.
  const words = withLetters(wordPlaces(text, nextText), text, nextText, (rest) => !isWord(rest));
  const undone = undoAll(state);
  const places = besideUndone(words, text, nextText, undone.ranges);

  // Once parts of a text were typed and changed by turns, undo may still delete some of what came in.
  const added = changesIn(words, nextText.length).map(({ nowFrom, nowTo }) => nextText.slice(nowFrom, nowTo));
  const nextWords = new Set(wordsIn(nextText));
  const others = [...wordsIn(added.join(' ')), ...wordsIn(undone.text).filter((word) => nextWords.has(word))];
  const steps = stepsFor(doc, next, keepWhole(places, next, nextText, undone.ranges), undone.ranges);
  const trial = state.tr.setMeta('addToHistory', false);
  for (const step of steps) trial.step(step);
  const left = undoAll(state.apply(trial)).text;
  const isSafe = others.every((word) => left.includes(word));
  // Then it forgets what was typed before: no word of others is lost.
  const whole = new StepMap([0, text.length, nextText.length]);
  for (const step of isSafe ? steps : [new Arrival(doc, next, whole)]) tr.step(step);

  if (!(selection instanceof TextSelection)) return;
  const letters = withLetters(places, text, nextText);
  const behindLast = ({ pos, parentOffset }: ResolvedPos) => {
    if (parentOffset === 0 && letters[pos]! >= 0) return letters[pos]!;
    let last = pos - 1;
    while (last >= 0 && letters[last]! < 0) last--;
    return last < 0 ? 0 : letters[last]! + 1;
  };
  const { $from, $to, empty, anchor } = selection;
  const end = behindLast($to);
  // What others write right before selected words is not selected.
  const start = empty ? end : Math.min(end, letters.slice($from.pos).find((place) => place >= 0) ?? end);
  const [from, to] = [start, end].map((place) => tr.doc.resolve(place)) as [ResolvedPos, ResolvedPos];
  tr.setSelection(anchor === $from.pos ? TextSelection.between(from, to) : TextSelection.between(to, from));
}
