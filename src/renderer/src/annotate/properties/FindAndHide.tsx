import type { Step } from '@shared/records';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { SearchField } from '@/components/ui/SearchField';
import { attempt } from '@/lib/actions';
import { hideText } from '../actions/hideText';
import { Check } from './controls';

export function FindAndHide({ step }: { step: Step }) {
  const [query, setQuery] = useState('');
  const [matchCase, setMatchCase] = useState(false);
  const [wholeWord, setWholeWord] = useState(false);
  const [busy, setBusy] = useState(false);
  const disabled = busy || !query.trim();

  async function hide(everywhere: boolean): Promise<void> {
    setBusy(true);
    await attempt(() => hideText(step, query, { matchCase, wholeWord }, everywhere));
    setBusy(false);
  }

  return (
    <form
      className="props-form"
      onSubmit={(event) => {
        event.preventDefault();
        void hide(false);
      }}
    >
      <SearchField
        aria-label="Text to hide"
        placeholder="Email, name, account number…"
        value={query}
        onChange={(event) => setQuery(event.target.value)}
      />
      <div className="props-wrap">
        <Check label="Match case" checked={matchCase} onChange={setMatchCase} />
        <Check label="Whole word" checked={wholeWord} onChange={setWholeWord} />
      </div>
      <div className="props-buttons">
        <Button type="submit" disabled={disabled}>
          Hide here
        </Button>
        <Button disabled={disabled} onClick={() => hide(true)}>
          In all steps
        </Button>
      </div>
    </form>
  );
}
