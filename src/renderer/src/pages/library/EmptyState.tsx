import { CalendarCheck, FileText, type LucideIcon, Plus, Repeat, SearchX, Star } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { EmptyMessage } from '@/components/ui/EmptyMessage';
import type { LibraryView } from '@/lib/libraryView';

interface Message {
  Icon: LucideIcon;
  title: string;
  text: string;
  /** The button that makes what is missing. */
  create?: string;
}

const NO_MATCH: Message = {
  Icon: SearchX,
  title: 'No guides match your search.',
  text: 'Try a different word or clear the search box.',
};

const OF_VIEW: Partial<Record<LibraryView['kind'], Message>> = {
  favorites: {
    Icon: Star,
    title: 'No favorite guides yet.',
    text: 'Click the star next to a guide to add it here.',
  },
  review: {
    Icon: CalendarCheck,
    title: 'Nothing needs reviewing.',
    text: 'Guides show up here when their review date passes. Set how often a guide should be checked in its Guide settings.',
  },
  reusable: {
    Icon: Repeat,
    title: 'No reusable steps yet.',
    text: 'Steps you use in many guides, like signing in. Edit them once and every guide updates. Select steps in a guide and choose Make reusable, or create a set here.',
    create: 'New reusable steps',
  },
};

const NO_GUIDES: Message = {
  Icon: FileText,
  title: 'No guides here yet.',
  text: 'Create a guide to start recording a workflow step by step.',
  create: 'New guide',
};

interface EmptyStateProps {
  view: LibraryView;
  /** Whether the list is filtered. */
  searching: boolean;
  onCreate: () => void;
}

export function EmptyState({ view, searching, onCreate }: EmptyStateProps) {
  const { Icon, title, text, create } = searching ? NO_MATCH : (OF_VIEW[view.kind] ?? NO_GUIDES);
  return (
    <div className="library-empty">
      <EmptyMessage
        icon={<Icon size={20} />}
        title={title}
        action={
          create && (
            <Button variant="primary" onClick={onCreate}>
              <Plus />
              {create}
            </Button>
          )
        }
      >
        {text}
      </EmptyMessage>
    </div>
  );
}
