import {
  type ComponentProps,
  type KeyboardEvent,
  type KeyboardEventHandler,
  useLayoutEffect,
  useState,
} from 'react';
import { Draft, type DraftRules, type SaveText } from '@/lib/draft';
import { inputClass } from './ui/inputClass';

/** A `Draft` for any text element: bind what this returns to it. */
export function useDraft(value: string, onCommit: SaveText, rules?: DraftRules) {
  const [text, setText] = useState(value);
  const [draft] = useState(() => new Draft(value, onCommit, setText, rules));

  useLayoutEffect(() => {
    draft.onCommit = onCommit;
    draft.take(value);
  });
  useLayoutEffect(() => () => draft.leave(), [draft]);

  return {
    value: text,
    onChange: (event: { target: { value: string } }) => draft.type(event.target.value),
    onFocus: () => draft.enter(),
    onBlur: () => draft.leave(),
    revert: () => draft.revert(),
  };
}

interface Commits {
  value: string;
  onCommit: SaveText;
}

type Taken = 'value' | 'onChange' | 'onFocus' | 'onBlur';

type Line = HTMLInputElement | HTMLTextAreaElement;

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
      onFocus={({ currentTarget }) => {
        // Behind the text, to go on writing. A press then moves the cursor to the pointer.
        const { value: text, selectionEnd } = currentTarget;
        if (selectionEnd === 0) currentTarget.setSelectionRange(text.length, text.length);
        onFocus();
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
