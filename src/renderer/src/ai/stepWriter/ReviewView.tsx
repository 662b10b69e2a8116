import { Checkbox } from '@/components/ui/Checkbox';
import { inputClass } from '@/components/ui/inputClass';
import { plural } from '@/lib/format';
import { INTRO_NOTE } from '../introduction';
import type { IntroSuggestion, Review, ReviewChange } from './generate';
import type { SuggestionRow, WriterMode } from './plan';
import { SuggestionCard } from './SuggestionCard';

interface ReviewViewProps extends Review {
  rows: SuggestionRow[];
  mode: WriterMode;
  update: (change: ReviewChange) => void;
}

export function ReviewView({ rows, intro, stage, mode, update }: ReviewViewProps) {
  const work = rows.filter(({ state }) => state !== 'kept').length;
  const done = rows.filter(({ state }) => state === 'done').length;
  const missing = work > done ? `, ${work - done} missing` : '';
  const progress = stage === 'Writing the steps' ? `Writing ${done} of ${work}…` : `${stage}…`;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and holds nothing to focus before an answer
    <section aria-label="Suggestions" tabIndex={0} className="ai-dialog">
      {work > 0 && (
        <p role="status">
          {stage ? progress : `${plural(done, 'suggestion')} ready${missing}. Edit anything before applying.`}
        </p>
      )}
      {intro && (
        <IntroCard
          intro={intro}
          onChange={(patch) => update((review) => ({ ...review, intro: { ...intro, ...patch } }))}
        />
      )}
      {rows.map((row) => (
        <SuggestionCard key={row.step.id} row={row} mode={mode} update={update} />
      ))}
      {!stage && done > 0 && (
        <p className="ai-dialog-note">Applying is one change you can undo with Ctrl+Z.</p>
      )}
    </section>
  );
}

function IntroCard({
  intro,
  onChange,
}: {
  intro: IntroSuggestion;
  onChange: (patch: Partial<IntroSuggestion>) => void;
}) {
  return (
    <article aria-label="Guide title and introduction" className="step-writer-card">
      <div className="step-writer-texts">
        <div className="step-writer-head">
          <strong>Guide title and introduction</strong>
          <Checkbox checked={intro.include} onChange={(include) => onChange({ include })}>
            Apply
          </Checkbox>
        </div>
        <input
          aria-label="Title"
          className={inputClass}
          value={intro.title}
          onChange={({ target }) => onChange({ title: target.value })}
        />
        <textarea
          aria-label="Introduction"
          rows={4}
          className={inputClass}
          value={intro.intro}
          onChange={({ target }) => onChange({ intro: target.value })}
        />
        <p className="ai-dialog-note">{INTRO_NOTE}</p>
      </div>
    </article>
  );
}
