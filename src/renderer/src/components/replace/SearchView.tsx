import type { ReplaceQuery } from '@shared/replace';
import { Replace } from 'lucide-react';
import { useCallback, useState } from 'react';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { Button } from '../ui/Button';
import { Checkbox } from '../ui/Checkbox';
import { Modal } from '../ui/Modal';
import { Select } from '../ui/Select';
import { Spinner } from '../ui/Spinner';
import { TextField } from '../ui/TextField';
import { countOf } from './GuideMatches';
import type { Replacement } from './ReplacedView';
import { Results, type Unticked } from './Results';
import type { ReplaceScopeOption } from './store';
import { useMatches } from './useMatches';

interface SearchViewProps {
  scopes: ReplaceScopeOption[];
  onReplaced: (done: Replacement) => void;
  onClose: () => void;
}

export function SearchView({ scopes, onReplaced, onClose }: SearchViewProps) {
  const [query, setQuery] = useState<ReplaceQuery>({ find: '', matchCase: false, wholeWord: false });
  const [replacement, setReplacement] = useState('');
  const [scopeIndex, setScopeIndex] = useState(0);
  const [unticked, setUnticked] = useState<Unticked>(new Map());
  const [busy, setBusy] = useState(false);
  const { scope, label } = scopes[scopeIndex] ?? scopes.at(-1)!;
  const search = useMatches(query, scope, replacement);

  const chosen = (search.results?.guides ?? [])
    .map(({ guideId, matches }) => matches.filter(({ key }) => !unticked.get(guideId)?.has(key)))
    .filter((matches) => matches.length > 0);
  const count = countOf(chosen.flat());

  const untick = useCallback(
    (guideId: string, keys: ReadonlySet<string>) => setUnticked((now) => new Map(now).set(guideId, keys)),
    [],
  );

  /** Another search starts with every match ticked. */
  function searchFor(changes: Partial<ReplaceQuery>, index = scopeIndex): void {
    setQuery({ ...query, ...changes });
    setScopeIndex(index);
    setUnticked(new Map());
  }

  async function replace(): Promise<void> {
    setBusy(true);
    const keys = chosen.flat().map(({ key }) => key);
    const outcome = await attempt(() => api.replace.apply(query, replacement, scope, keys));
    setBusy(false);
    if (outcome) onReplaced({ outcome, find: query.find, replacement });
  }

  return (
    <Modal
      title="Find and replace"
      width={780}
      onClose={onClose}
      footer={
        <>
          <span className="replace-count">
            {count > 0 && `${plural(count, 'replacement')} in ${plural(chosen.length, 'guide')}`}
          </span>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" disabled={count === 0 || busy || search.searching} onClick={replace}>
            {busy ? <Spinner /> : <Replace />}
            {count > 0 ? `Replace ${plural(count, 'time')}` : 'Replace'}
          </Button>
        </>
      }
    >
      <div className="replace">
        <div className="replace-fields">
          <TextField
            autoFocus
            label="Find"
            placeholder="e.g. Acme Portal"
            value={query.find}
            onChange={({ target }) => searchFor({ find: target.value })}
          />
          <TextField
            label="Replace with"
            placeholder="Leave empty to remove the words"
            value={replacement}
            onChange={({ target }) => setReplacement(target.value)}
          />
        </div>
        <div className="replace-options">
          <Checkbox checked={query.matchCase} onChange={(matchCase) => searchFor({ matchCase })}>
            Match case
          </Checkbox>
          <Checkbox checked={query.wholeWord} onChange={(wholeWord) => searchFor({ wholeWord })}>
            Whole words only
          </Checkbox>
          {scopes.length > 1 ? (
            <span className="replace-scope">
              In
              <Select
                aria-label="Where to look"
                value={scopeIndex}
                onChange={({ target }) => searchFor({}, Number(target.value))}
              >
                {scopes.map((option, index) => (
                  <option key={option.label} value={index}>
                    {option.label}
                  </option>
                ))}
              </Select>
            </span>
          ) : (
            <span className="replace-scope">In {label.toLowerCase()}</span>
          )}
        </div>
        <Results
          search={search}
          blank={!query.find.trim()}
          everywhere={scope.kind === 'all'}
          unticked={unticked}
          onUntick={untick}
        />
      </div>
    </Modal>
  );
}
