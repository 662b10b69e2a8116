import { htmlToText } from '@shared/export/richtext';
import { memo } from 'react';
import { StepImage } from '@/components/stepImage/StepImage';
import { Checkbox } from '@/components/ui/Checkbox';
import { inputClass } from '@/components/ui/inputClass';
import { Spinner } from '@/components/ui/Spinner';
import { TextField } from '@/components/ui/TextField';
import { changeRow, type ReviewChange } from './generate';
import type { SuggestionRow, WriterMode } from './plan';

interface SuggestionCardProps {
  row: SuggestionRow;
  mode: WriterMode;
  update: (change: ReviewChange) => void;
}

const STATES = { kept: 'Kept: written by you', waiting: 'Waiting…', working: 'Writing…' };

export const SuggestionCard = memo(function SuggestionCard(props: SuggestionCardProps) {
  const { step, number, state, error } = props.row;
  return (
    <article aria-label={`Step ${number}`} className="step-writer-card">
      <div className="step-writer-picture">
        <StepImage step={step} alt="" />
      </div>
      <div className="step-writer-texts">
        {state === 'done' ? (
          <Suggestion {...props} />
        ) : (
          <>
            <div className="step-writer-head">
              <strong>{number}</strong>
              {state === 'working' && <Spinner />}
              {state === 'error' ? (
                <span className="step-writer-failure">{error}</span>
              ) : (
                <span>{STATES[state]}</span>
              )}
            </div>
            <p>{step.title || 'Untitled'}</p>
          </>
        )}
      </div>
    </article>
  );
});

function Suggestion({ row, mode, update }: SuggestionCardProps) {
  const { step, wantTitle, wantDescription } = row;
  const change = (patch: Partial<SuggestionRow>) => update(changeRow(step.id, patch));
  const current = step.title || 'Untitled';
  return (
    <>
      <div className="step-writer-head">
        <strong>{row.number}</strong>
        {wantTitle && row.title !== step.title && <s>{current}</s>}
        <Checkbox checked={row.include} onChange={(include) => change({ include })}>
          Apply
        </Checkbox>
      </div>
      {mode === 'improve' && (
        <div className="step-writer-current">
          <span className="ai-dialog-note">Current text</span>
          {wantTitle && <strong>{current}</strong>}
          {wantDescription && <p>{htmlToText(step.description) || 'No instructions yet'}</p>}
        </div>
      )}
      <input
        aria-label="Title"
        className={inputClass}
        disabled={!wantTitle}
        value={row.title}
        onChange={({ target }) => change({ title: target.value })}
      />
      <textarea
        aria-label="Description"
        rows={2}
        placeholder="No description"
        className={inputClass}
        disabled={!wantDescription}
        value={row.description}
        onChange={({ target }) => change({ description: target.value })}
      />
      {row.wantAlt && (
        <TextField
          label="Alt text"
          placeholder="What the screenshot shows"
          value={row.alt}
          onChange={({ target }) => change({ alt: target.value })}
        />
      )}
    </>
  );
}
