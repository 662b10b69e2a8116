import './characterCount.css';

interface CharacterCountProps {
  length: number;
  limit: number;
  /** A longer text is close to the limit. */
  warnAbove?: number;
}

/** How much of a text field is used. */
export function CharacterCount({ length, limit, warnAbove = limit }: CharacterCountProps) {
  return (
    <span className={`character-count ${length > warnAbove ? 'near-limit' : ''}`}>
      {length.toLocaleString()} / {limit.toLocaleString()}
    </span>
  );
}
