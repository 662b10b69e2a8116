import { isTyping } from '@/lib/isTyping';

const PAUSE_MS = 1000;
/** A field that takes longer will not come. */
const LONGEST_MS = 5000;
const TYPING_KEYS = ['Backspace', 'Enter', 'Tab'];
const MODIFIERS = ['Shift', 'CapsLock', 'AltGraph', 'Control', 'Alt', 'Meta'];

type KeyPress = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey'>;

interface AwaitedField {
  since: number;
  /** Typed for it so far. */
  keys: string[];
  /** The person has turned to something else; what follows is not meant for it. */
  left: boolean;
  /** And types there. */
  typesElsewhere: boolean;
}

let until = 0;
let awaited: AwaitedField | null = null;

/** People type on as soon as they expect a field: for a moment, letters are text and no commands. */
export function expectTyping(): void {
  until = performance.now() + PAUSE_MS;
}

/** Keeps what is typed from now on for a field that is not drawn yet, until `enterField` or `dropField`. */
export function awaitField(): void {
  awaited = { since: performance.now(), keys: [], left: false, typesElsewhere: false };
  expectTyping();
}

/** The field will not come. */
export function dropField(): void {
  awaited = null;
}

/** Gives the awaited field the keyboard and what was typed for it, unless the person types elsewhere by now. */
export function enterField(field: HTMLElement, options?: FocusOptions): void {
  const { keys = [], typesElsewhere = false } = awaited ?? {};
  awaited = null;
  if (typesElsewhere) return;
  field.focus(options);
  for (const key of keys) {
    const target = document.activeElement;
    if (!isTyping(target)) return;
    if (key === 'Backspace') document.execCommand('delete');
    else if (key.length === 1) document.execCommand('insertText', false, key);
    else {
      target!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
      // Where Tab leads is for the browser to know.
      if (document.activeElement === target) (target as HTMLElement).blur();
    }
  }
}

const isText = ({ key, ctrlKey, metaKey, altKey }: KeyPress) =>
  !ctrlKey && !metaKey && !altKey && (key.length === 1 || TYPING_KEYS.includes(key));

/** Whether the key goes on with a text that no field has taken. */
export function isStrayTyping(press: KeyPress): boolean {
  if (!isText(press) || performance.now() > until) return false;
  expectTyping();
  return true;
}

/** Without this, the button that was pressed would take blanks and Enter for further presses. */
export function keepStrayTyping(): void {
  window.addEventListener(
    'keydown',
    (event) => {
      if (!awaited || awaited.left || performance.now() > awaited.since + LONGEST_MS) return;
      if (isText(event)) {
        event.preventDefault();
        event.stopImmediatePropagation();
        awaited.keys.push(event.key);
      } else if (!MODIFIERS.includes(event.key)) awaited.left = true;
    },
    true,
  );
  window.addEventListener(
    'mousedown',
    ({ detail }) => {
      // People double-click buttons too.
      if (awaited && detail < 2) awaited.left = true;
    },
    true,
  );
  window.addEventListener('focusin', ({ target }) => {
    if (awaited?.left && isTyping(target)) awaited.typesElsewhere = true;
  });
}
