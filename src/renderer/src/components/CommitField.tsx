import { type ComponentProps, useLayoutEffect, useState } from 'react';
import { Draft, type SaveText } from '@/lib/draft';
import { inputClass } from './ui/inputClass';

/** The rules of every field that saves itself: bind what it answers to any text element. */
export function useDraft(value: string, onCommit: SaveText) {
  const [text, setText] = useState(value);
  const [draft] = useState(() => new Draft(value, onCommit, setText));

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

/** A line of text that saves itself. Enter saves and leaves it, Escape brings the saved text back. */
export function CommitInput({
  value,
  onCommit,
  onKeyDown,
  className = '',
  ...rest
}: Commits & Omit<ComponentProps<'input'>, Taken>) {
  const { revert, ...field } = useDraft(value, onCommit);
  return (
    <input
      type="text"
      className={`${inputClass} ${className}`}
      {...rest}
      {...field}
      onKeyDown={(event) => {
        onKeyDown?.(event);
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Enter' && event.defaultPrevented) field.onBlur();
        if (event.defaultPrevented) return;
        if (event.key === 'Escape') revert();
        if (event.key === 'Enter' || event.key === 'Escape') event.currentTarget.blur();
      }}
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
