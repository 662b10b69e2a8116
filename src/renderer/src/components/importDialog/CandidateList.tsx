import type { ImportCandidate, ImportSource } from '@shared/transfer';
import { Folder } from 'lucide-react';
import { type Dispatch, memo, type SetStateAction, useCallback } from 'react';
import { Checkbox } from '@/components/ui/Checkbox';
import { plural } from '@/lib/format';
import './candidateList.css';

/** Guides of a backup come from this library: saying so tells nothing. */
const SOURCE_LABEL: Partial<Record<ImportSource, string>> = { dovra: 'Dovra', folge: 'Folge' };

interface CandidateListProps {
  candidates: readonly ImportCandidate[];
  /** Their keys. */
  ticked: ReadonlySet<string>;
  onChange: Dispatch<SetStateAction<ReadonlySet<string>>>;
}

export function CandidateList({ candidates, ticked, onChange }: CandidateListProps) {
  const chosen = candidates.filter(({ key }) => ticked.has(key));
  const all = chosen.length === candidates.length;
  const steps = chosen.reduce((sum, { stepCount }) => sum + stepCount, 0);
  const toggle = useCallback(
    (key: string) =>
      onChange((before) => {
        const next = new Set(before);
        if (!next.delete(key)) next.add(key);
        return next;
      }),
    [onChange],
  );
  return (
    <div className="candidates">
      <div className="candidates-head">
        <Checkbox
          aria-label="Select all guides to import"
          checked={all}
          mixed={!all && chosen.length > 0}
          onChange={() => onChange(new Set(all ? [] : candidates.map(({ key }) => key)))}
        >
          {plural(chosen.length, 'guide')} selected · {plural(steps, 'step')}
        </Checkbox>
      </div>
      <ul aria-label="Guides to import">
        {candidates.map((candidate) => (
          <Candidate
            key={candidate.key}
            candidate={candidate}
            ticked={ticked.has(candidate.key)}
            onToggle={toggle}
          />
        ))}
      </ul>
    </div>
  );
}

interface CandidateProps {
  candidate: ImportCandidate;
  ticked: boolean;
  onToggle: (key: string) => void;
}

/** A backup may list thousands: ticking one renders only that one. */
const Candidate = memo(({ candidate, ticked, onToggle }: CandidateProps) => (
  <li>
    <Checkbox
      aria-label={`Import ${candidate.title}`}
      className="candidate"
      checked={ticked}
      onChange={() => onToggle(candidate.key)}
    >
      <Details {...candidate} />
      {candidate.existingId && <span className="candidate-repeat">Already in library</span>}
    </Checkbox>
  </li>
));

function Details({ title, stepCount, folderPath, source }: ImportCandidate) {
  return (
    <span className="candidate-details">
      <span className="candidate-title">{title}</span>
      <span className="candidate-facts">
        {plural(stepCount, 'step')}
        {folderPath.length > 0 && (
          <>
            {' · '}
            <Folder aria-hidden="true" size={12} /> {folderPath.join(' / ')}
          </>
        )}
        {SOURCE_LABEL[source] && ` · ${SOURCE_LABEL[source]}`}
      </span>
    </span>
  );
}
