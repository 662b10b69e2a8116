import { highlightParts } from '@shared/search';

/** A text whose hits are marked as in the search's snippets. */
export function Highlighted({ text }: { text: string }) {
  const parts = highlightParts(text).map((part, place) =>
    part.hit ? (
      <mark key={place} className="hit">
        {part.text}
      </mark>
    ) : (
      part.text
    ),
  );
  return <bdi>{parts}</bdi>;
}
