import { shortcutKey } from '@/lib/shortcutKey';

type Field = HTMLInputElement | HTMLTextAreaElement;

interface Moment {
  text: string;
  /** Null where a field tells no selection, as one for numbers. */
  start: number | null;
  end: number | null;
}

interface History {
  undo: Moment[];
  redo: Moment[];
  now: Moment;
  /** Whether more typing belongs to the newest entry: until the cursor is put elsewhere. */
  typing: boolean;
}

const MOST_ENTRIES = 100;
const TYPING = /^(insert(Text|LineBreak|CompositionText)|delete(?!By))/;

const isField = (target: unknown): target is Field =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

const momentOf = ({ value, selectionStart, selectionEnd }: Field): Moment => ({
  text: value,
  start: selectionStart,
  end: selectionEnd,
});

const isSame = (a: Moment, b: Moment) => a.text === b.text && a.start === b.start && a.end === b.end;

/**
 * Gives each text field an undo history of its own: the browser has one for the whole page, and takes back what was
 * typed last, in whatever field. Formatted texts bring theirs along.
 */
export function keepTextHistories(): void {
  const histories = new WeakMap<Field, History>();
  let travelling = false;
  let unheard = false;

  function historyOf(field: Field): History {
    const known = histories.get(field);
    // Undo must not bring one record's text into another that the field shows now. Saved texts come back trimmed.
    if (known && known.now.text.trim() === field.value.trim()) return known;
    const history = { undo: [], redo: [], now: momentOf(field), typing: false };
    histories.set(field, history);
    return history;
  }

  function prepare(target: EventTarget | null): void {
    if (travelling || !isField(target)) return;
    const [history, now] = [historyOf(target), momentOf(target)];
    history.typing &&= isSame(history.now, now);
    history.now = now;
  }

  function travel(field: Field, way: 'undo' | 'redo'): void {
    const history = historyOf(field);
    const there = field.readOnly ? undefined : history[way].pop();
    if (!there) return;
    history[way === 'undo' ? 'redo' : 'undo'].push(momentOf(field));
    travelling = true;
    field.select();
    document.execCommand(there.text ? 'insertText' : 'delete', false, there.text);
    if (history.redo.length > 0) offerRedo(field);
    if (there.start !== null) field.setSelectionRange(there.start, there.end);
    travelling = false;
    Object.assign(history, { now: momentOf(field), typing: false });
  }

  /** The browser's menu offers it only once the browser itself has taken something back. */
  function offerRedo(field: Field): void {
    const { value } = field;
    unheard = true;
    field.select();
    document.execCommand('insertText', false, '-');
    if (field.value !== value) document.execCommand('undo');
    unheard = false;
  }
  window.addEventListener('input', (event) => unheard && event.stopImmediatePropagation(), true);

  window.addEventListener('focusin', ({ target }) => {
    // Some changes are not announced, such as a chosen completion: the text has to be known before.
    if (isField(target)) historyOf(target).typing = false;
  });

  window.addEventListener('compositionstart', ({ target }) => prepare(target));

  // Also comes from the menu of the text field, and then to the text that the browser is about to change.
  window.addEventListener(
    'beforeinput',
    (event) => {
      const { inputType, target } = event;
      const { activeElement: text } = document;
      if (!inputType.startsWith('history')) {
        // A composed word is written again with each of its letters.
        if (!event.isComposing) prepare(target);
        return;
      }
      const isRich = text instanceof HTMLElement && text.isContentEditable;
      if (isRich && text.contains(target as Node)) return;
      event.preventDefault();
      event.stopPropagation();
      if (isField(text)) travel(text, inputType === 'historyUndo' ? 'undo' : 'redo');
      else if (isRich)
        text.dispatchEvent(new InputEvent('beforeinput', { inputType, bubbles: true, cancelable: true }));
    },
    true,
  );

  // The page has heard of the change by now, and may have corrected it.
  window.addEventListener('input', (event) => {
    const { target } = event;
    const history = isField(target) && !travelling && histories.get(target);
    if (!history || target.value === history.now.text) return;
    const typed = TYPING.test((event as InputEvent).inputType);
    const undo = typed && history.typing ? history.undo : [...history.undo, history.now].slice(-MOST_ENTRIES);
    Object.assign(history, { undo, redo: [], now: momentOf(target), typing: typed });
  });

  window.addEventListener('keydown', (event) => {
    const { target, defaultPrevented, isComposing, ctrlKey, metaKey, altKey, shiftKey } = event;
    if (!isField(target) || defaultPrevented || isComposing || altKey || !(ctrlKey || metaKey)) return;
    const key = shortcutKey(event);
    if (key !== 'z' && key !== 'y') return;
    event.preventDefault();
    travel(target, key === 'y' || shiftKey ? 'redo' : 'undo');
  });
}
