import type { ReplaceGuideMatches, ReplaceMatch } from '@shared/replace';
import { highlightParts } from '@shared/search';
import { ArrowRight, ChevronDown, ChevronRight } from 'lucide-react';
import { memo, useState } from 'react';
import { plural } from '@/lib/format';
import { useNearView } from '@/lib/useNearView';
import { Checkbox } from '../ui/Checkbox';
import { IconButton } from '../ui/IconButton';

const ROW_HEIGHT = 32;

export const countOf = (matches: readonly ReplaceMatch[]) =>
  matches.reduce((sum, { count }) => sum + count, 0);

export interface GuideMatchesProps {
  guide: ReplaceGuideMatches;
  expanded: boolean;
  unticked: ReadonlySet<string> | undefined;
  onToggle: (guideId: string) => void;
  /** Gets all keys of the guide that are unticked now. */
  onUntick: (guideId: string, keys: ReadonlySet<string>) => void;
}

export const GuideMatches = memo(function GuideMatches(props: GuideMatchesProps) {
  const { guide, expanded, unticked, onToggle, onUntick } = props;
  const { guideId, title, reusable, matches } = guide;
  // A common word has tens of thousands of matches: rows are first rendered when they come near.
  const { ref, near } = useNearView();
  const [rendered, setRendered] = useState(false);
  if (near && !rendered) setRendered(true);
  const ticked = matches.filter(({ key }) => !unticked?.has(key)).length;

  function tick(some: ReplaceMatch[], on: boolean): void {
    const keys = new Set(unticked);
    for (const { key } of some) {
      if (on) keys.delete(key);
      else keys.add(key);
    }
    onUntick(guideId, keys);
  }

  return (
    <li ref={ref} className="replace-guide">
      <div className="replace-guide-header">
        <IconButton
          label={`${expanded ? 'Hide' : 'Show'} matches in ${title}`}
          aria-expanded={expanded}
          onClick={() => onToggle(guideId)}
        >
          {expanded ? <ChevronDown /> : <ChevronRight />}
        </IconButton>
        <Checkbox
          aria-label={`Replace in ${title}`}
          checked={ticked === matches.length}
          mixed={ticked > 0 && ticked < matches.length}
          onChange={(on) => tick(matches, on)}
        />
        <strong>{title}</strong>
        {reusable && (
          <span className="replace-reusable">Reusable steps · updates every guide using them</span>
        )}
        <span className="replace-guide-count">{plural(countOf(matches), 'match', 'matches')}</span>
      </div>
      {expanded && (
        <ul aria-label={`Matches in ${title}`} style={{ minHeight: matches.length * ROW_HEIGHT }}>
          {rendered &&
            matches.map((match) => (
              <MatchRow
                key={match.key}
                title={title}
                match={match}
                ticked={!unticked?.has(match.key)}
                onTick={(on) => tick([match], on)}
              />
            ))}
        </ul>
      )}
    </li>
  );
});

interface MatchRowProps {
  title: string;
  match: ReplaceMatch;
  ticked: boolean;
  onTick: (ticked: boolean) => void;
}

function MatchRow({ title, match: { label, count, before, after }, ticked, onTick }: MatchRowProps) {
  return (
    <li className="replace-match" data-ticked={ticked}>
      <Checkbox aria-label={`Replace in ${title}: ${label}`} checked={ticked} onChange={onTick} />
      <span className="replace-match-label" data-tooltip={label}>
        {label}
        {count > 1 && ` (${count})`}
      </span>
      <Marked text={before} kind="old" />
      {ticked && (
        <>
          <ArrowRight role="img" aria-label="becomes" size={14} />
          <Marked text={after} kind="new" />
        </>
      )}
    </li>
  );
}

function Marked({ text, kind }: { text: string; kind: 'old' | 'new' }) {
  const Mark = kind === 'old' ? 'del' : 'ins';
  // A preview marks one place at most.
  return (
    <span>
      {highlightParts(text).map((part) => (part.hit ? <Mark key="hit">{part.text}</Mark> : part.text))}
    </span>
  );
}
