import type { DragEvent, ReactNode } from 'react';
import { GUIDE_DRAG_TYPE, hasType } from '@/lib/dragTypes';
import { useDropTarget } from '@/lib/useDropTarget';
import './navItem.css';

interface NavItemProps {
  icon: ReactNode;
  label: string;
  active: boolean;
  onClick: () => void;
  /** Makes the entry take dropped guides. */
  onDrop?: (event: DragEvent) => void;
  count?: number;
  /** A shortcut, told in the tooltip. */
  hint?: string;
}

const carriesGuides = (event: DragEvent) => hasType(event, GUIDE_DRAG_TYPE);

/** One entry of the sidebar. */
export function NavItem({ icon, label, active, onClick, onDrop, count, hint }: NavItemProps) {
  const target = useDropTarget(carriesGuides, onDrop);
  return (
    <button
      type="button"
      className="nav-item"
      aria-current={active ? 'page' : undefined}
      data-tooltip={hint && `${label} (${hint})`}
      onClick={onClick}
      {...target}
    >
      {icon}
      <span className="nav-label">{label}</span>
      {count !== undefined && <span className="nav-count">{count}</span>}
    </button>
  );
}
