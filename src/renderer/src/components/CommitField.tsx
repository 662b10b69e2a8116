import {
  type ComponentProps,
  type KeyboardEvent,
  type KeyboardEventHandler,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { Draft, type DraftRules, type SaveText } from '@/lib/draft';
import { changeOf } from '@/lib/mergeTexts';
import { inputClass } from './ui/inputClass';

type Line = HTMLInputElement | HTMLTextAreaElement;

/** The browser would put the cursor at the end of a text that came from elsewhere. */
function replaceText(field: Line, text: string): void {
  if (field.selectionStart === null) return;
  const { end, ...change } = changeOf(field.value, text);
  const [from, to] = [field.selectionStart, field.selectionEnd!].map((place) =>
    place >= change.to && place > change.from ? place + end - change.to : Math.min(place, end),
  );
  field.value = text;
  field.setSelectionRange(from!, to!);
}

/** The rules of every field that saves itself: bind what it answers to any text element. */
export function useDraft(value: string, onCommit: SaveText, rules?: DraftRules) {
  const [text, setText] = useState(value);
  const field = useRef<Line>(null);
  const [draft] = useState(() => {
    const show = (next: string) => {
      const { current } = field;
      if (current && current === document.activeElement && current.value !== next) replaceText(current, next);
      setText(next);
    };
    return new Draft(value, onCommit, show, rules);
  });

  useLayoutEffect(() => {
    draft.onCommit = onCommit;
    draft.take(value);
  });
  useLayoutEffect(() => () => draft.leave(), [draft]);

  return {
    value: text,
    onChange: (event: { target: { value: string } }) => draft.type(event.target.value),
    onFocus: (event: { currentTarget: Line }) => {
      field.current = event.currentTarget;
      draft.enter();
    },
    onBlur: () => draft.leave(),
    revert: () => draft.revert(),
  };
}

interface Commits {
  value: string;
  onCommit: SaveText;
}

type Taken = 'value' | 'onChange' | 'onFocus' | 'onBlur';

/** Enter saves a line of text and leaves it, Escape brings the saved text back. */
function lineKeys<T extends Line>(
  { revert, onBlur }: ReturnType<typeof useDraft>,
  onKeyDown: KeyboardEventHandler<T> | undefined,
) {
  return (event: KeyboardEvent<T>) => {
    onKeyDown?.(event);
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter' && event.defaultPrevented) onBlur();
    if (event.defaultPrevented || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    if (event.key === 'Escape') revert();
    event.currentTarget.blur();
  };
}

/** A line of text that saves itself. */
export function CommitInput({
  value,
  onCommit,
  onKeyDown,
  className = '',
  ...rest
}: Commits & Omit<ComponentProps<'input'>, Taken>) {
  const draft = useDraft(value, onCommit);
  const { revert: _, ...field } = draft;
  return (
    <input
      type="text"
      className={`${inputClass} ${className}`}
      {...rest}
      {...field}
      onKeyDown={lineKeys(draft, onKeyDown)}
    />
  );
}

/** The same for a line that may be long: it wraps, and is seen whole. */
export function CommitLine({
  value,
  onCommit,
  onKeyDown,
  className = '',
  ...rest
}: Commits & Omit<ComponentProps<'textarea'>, Taken>) {
  const draft = useDraft(value, onCommit);
  const { revert: _, onChange, onFocus, ...field } = draft;
  return (
    <textarea
      rows={1}
      className={`${inputClass} wrapped-line ${className}`}
      {...rest}
      {...field}
      onFocus={(event) => {
        // Behind the text, to go on writing. A press then moves the cursor to the pointer.
        const { value: text, selectionEnd } = event.currentTarget;
        if (selectionEnd === 0) event.currentTarget.setSelectionRange(text.length, text.length);
        onFocus(event);
      }}
      // Pasted text can have line breaks.
      onChange={({ target }) => onChange({ target: { value: target.value.replace(/\s*\n\s*/g, ' ') } })}
      onKeyDown={lineKeys(draft, onKeyDown)}
    />
  );
}

/** Several lines of text that save themselves. */
export function CommitTextarea({
  value,
  onCommit,
  className = '',
  ...rest
}: Commits & Omit<ComponentProps<'textarea'>, Taken>) {
  const { revert: _, ...field } = useDraft(value, onCommit);
  return <textarea className={`${inputClass} ${className}`} {...rest} {...field} />;
}
