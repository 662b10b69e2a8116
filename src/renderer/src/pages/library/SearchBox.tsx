import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { SearchField } from '@/components/ui/SearchField';
import { tooltip } from '@/components/ui/tooltip';

interface SearchBoxProps {
  value: string;
  /** Told once the typing pauses. */
  onChange: (text: string) => void;
  onSearchInside: (text: string) => void;
}

const PAUSE_MS = 200;

/** Filters the list; Enter searches inside the guides instead. */
export function SearchBox({ value, onChange, onSearchInside }: SearchBoxProps) {
  const [text, setText] = useState(value);
  const [known, setKnown] = useState(value);
  const timer = useRef<number>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  if (value !== known) {
    setKnown(value);
    setText(value);
  }

  const type = (typed: string) => {
    setText(typed);
    clearTimeout(timer.current);
    timer.current = window.setTimeout(() => onChange(typed), PAUSE_MS);
  };
  const onKeyDown = ({ key, nativeEvent }: KeyboardEvent) => {
    if (key !== 'Enter' || nativeEvent.isComposing || !text.trim()) return;
    // The list stays as it is, even while the next page still loads.
    clearTimeout(timer.current);
    onSearchInside(text.trim());
  };

  return (
    <SearchField
      className="library-search"
      aria-label="Search guides"
      placeholder="Filter guides… (Enter: search inside)"
      value={text}
      onChange={(event) => type(event.target.value)}
      onKeyDown={onKeyDown}
      {...tooltip(
        'Filters by title, description and tags. Press Enter to search inside every step and screenshot.',
      )}
    />
  );
}
