import { ChevronRight } from 'lucide-react';
import type { ComponentProps } from 'react';
import './treeToggle.css';

interface TreeToggleProps extends Pick<ComponentProps<'button'>, 'onMouseDown'> {
  /** What lies beneath the row, as its label names it. */
  content: string;
  /** Undefined where nothing lies beneath: the toggle only keeps its place. */
  expanded: boolean | undefined;
  onToggle: () => void;
}

/** Opens and closes the row of a tree it stands in. */
export function TreeToggle({ content, expanded, onToggle, onMouseDown }: TreeToggleProps) {
  return (
    <button
      type="button"
      tabIndex={-1}
      className="tree-toggle"
      aria-label={`${expanded ? 'Collapse' : 'Expand'} ${content}`}
      hidden={expanded === undefined}
      onMouseDown={onMouseDown}
      onClick={(event) => {
        event.stopPropagation();
        onToggle();
      }}
    >
      <ChevronRight size={14} />
    </button>
  );
}
