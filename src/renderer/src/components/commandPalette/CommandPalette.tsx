import { Search } from 'lucide-react';
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { shortcutKey } from '@/lib/shortcutKey';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { allCommands, type PaletteCommand, useCommands } from '@/stores/commands';
import { DialogShell } from '../ui/DialogShell';
import { KeyCap } from '../ui/KeyCap';
import { matchCommands } from './matchCommands';
import './commandPalette.css';

const MOST_RESULTS = 50;
const LIST = 'command-results';

export function CommandPalette() {
  const { open, setOpen } = useCommands();
  useWindowEvent('keydown', (event) => {
    if (!(event.ctrlKey || event.metaKey) || event.altKey || shortcutKey(event) !== 'k') return;
    event.preventDefault();
    setOpen(!open);
  });
  return open && <Palette onClose={() => setOpen(false)} />;
}

function Palette({ onClose }: { onClose: () => void }) {
  const [commands] = useState(allCommands);
  const [query, setQuery] = useState('');
  const [selected, setSelected] = useState(0);
  const results = useMemo(() => matchCommands(commands, query).slice(0, MOST_RESULTS), [commands, query]);
  const list = useRef<HTMLDivElement>(null);

  useEffect(() => {
    // The first row brings its heading into view.
    if (selected === 0) list.current?.scrollTo({ top: 0 });
    else list.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
  }, [selected, results]);

  const run = (command: PaletteCommand | undefined) => {
    if (!command) return;
    // The palette must be gone, and the focus back, before the command opens something of its own.
    flushSync(onClose);
    command.run();
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    const keys: Record<string, () => void> = {
      ArrowDown: () => setSelected(Math.max(0, Math.min(selected + 1, results.length - 1))),
      ArrowUp: () => setSelected(Math.max(selected - 1, 0)),
      Enter: () => run(results[selected]),
    };
    const act = keys[event.key];
    if (!act) return;
    event.preventDefault();
    // A dialog below the palette stays.
    event.stopPropagation();
    act();
  };

  return (
    <DialogShell label="Command palette" onClose={onClose} layer="palette" className="palette">
      <div className="palette-query">
        <Search aria-hidden="true" />
        <input
          // biome-ignore lint/a11y/noAutofocus: the palette is opened to type in it
          autoFocus
          type="text"
          role="combobox"
          aria-label="Type a command or search"
          aria-expanded="true"
          aria-controls={LIST}
          aria-activedescendant={results.length ? `${LIST}-${selected}` : undefined}
          placeholder="Type a command, step or guide…"
          spellCheck={false}
          value={query}
          onChange={(event) => {
            setQuery(event.target.value);
            setSelected(0);
          }}
          onKeyDown={onKeyDown}
        />
        <KeyCap>Esc</KeyCap>
      </div>
      <div ref={list} id={LIST} role="listbox" aria-label="Commands" className="palette-list">
        {results.map((command, place) => (
          <Result
            key={command.id}
            id={`${LIST}-${place}`}
            command={command}
            headed={command.group !== results[place - 1]?.group}
            selected={place === selected}
            onPoint={() => setSelected(place)}
            onRun={() => run(command)}
          />
        ))}
      </div>
      {!results.length && <p className="palette-none">No matches</p>}
    </DialogShell>
  );
}

interface ResultProps {
  id: string;
  command: PaletteCommand;
  /** Whether the group's name stands above it. */
  headed: boolean;
  selected: boolean;
  onPoint: () => void;
  onRun: () => void;
}

function Result({ id, command, headed, selected, onPoint, onRun }: ResultProps) {
  return (
    <>
      {headed && (
        <div role="presentation" className="palette-group">
          {command.group}
        </div>
      )}
      {/* biome-ignore lint/a11y/useFocusableInteractive: the text box keeps the focus */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the text box has the keys */}
      <div
        id={id}
        role="option"
        aria-selected={selected}
        className="palette-result"
        // Moving, not entering: a list that scrolls under a resting pointer selects nothing.
        onMouseMove={onPoint}
        onClick={onRun}
      >
        <span>{command.title}</span>
        {command.hint && <KeyCap>{command.hint}</KeyCap>}
      </div>
    </>
  );
}
