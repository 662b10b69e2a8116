import type { Placeholder } from '@shared/records';
import { Plus, Trash2 } from 'lucide-react';
import { useRef, useState } from 'react';
import { placeholderProblem, savedPlaceholders } from './placeholderRows';
import { Button } from './ui/Button';
import { IconButton } from './ui/IconButton';
import { inputClass } from './ui/inputClass';
import './placeholderEditor.css';

interface PlaceholderEditorProps {
  value: Placeholder[];
  /** Gets only rows that have a key. */
  onSave: (placeholders: Placeholder[]) => void;
  saveLabel?: string;
}

/** A table of keys and values. The edited rows are its own until they are saved. */
export function PlaceholderEditor({ value, onSave, saveLabel = 'Save' }: PlaceholderEditorProps) {
  const [stored, setStored] = useState(value);
  const [rows, setRows] = useState(value);
  const addButton = useRef<HTMLButtonElement>(null);

  if (value !== stored) {
    setStored(value);
    setRows(value);
  }

  const problem = placeholderProblem(rows);
  const changed = JSON.stringify(rows) !== JSON.stringify(stored);
  const edit = (at: number, change: Partial<Placeholder>) =>
    setRows(rows.map((row, place) => (place === at ? { ...row, ...change } : row)));

  return (
    <div className="placeholders">
      <div className="placeholders-row placeholders-head" aria-hidden="true">
        <span>Key</span>
        <span>Value</span>
      </div>
      {rows.length === 0 && <p className="placeholders-none">No placeholders yet.</p>}
      {rows.map(({ key, value: text }, place) => (
        <div key={place} className="placeholders-row">
          <input
            type="text"
            aria-label="Placeholder key"
            placeholder="company"
            spellCheck={false}
            className={inputClass}
            value={key}
            onChange={(event) => edit(place, { key: event.target.value })}
          />
          <input
            type="text"
            aria-label="Placeholder value"
            placeholder="Acme Inc."
            className={inputClass}
            value={text}
            onChange={(event) => edit(place, { value: event.target.value })}
          />
          <IconButton
            // A new button for each row that moves up, which a double click's second press leaves alone.
            key={rows.length}
            label="Remove placeholder"
            onClick={() => {
              setRows(rows.toSpliced(place, 1));
              addButton.current?.focus();
            }}
          >
            <Trash2 />
          </IconButton>
        </div>
      ))}
      <div className="placeholders-foot">
        <Button ref={addButton} variant="ghost" onClick={() => setRows([...rows, { key: '', value: '' }])}>
          <Plus /> Add placeholder
        </Button>
        <span role="alert" className="placeholders-problem">
          {problem}
        </span>
        <Button
          variant="primary"
          disabled={!changed || problem !== null}
          onClick={() => onSave(savedPlaceholders(rows))}
        >
          {saveLabel}
        </Button>
      </div>
    </div>
  );
}
