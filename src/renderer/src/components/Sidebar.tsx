import {
  CalendarClock,
  FileClock,
  Inbox,
  Layers,
  type LucideIcon,
  MousePointerClick,
  Repeat,
  Search,
  Settings,
  Star,
  Tag,
} from 'lucide-react';
import { useLocation } from 'react-router';
import { dropInto } from '@/lib/dropInto';
import { type LibraryView, sameView, VIEW_LABELS } from '@/lib/libraryView';
import { goTo, routes } from '@/lib/routes';
import { useLibrary } from '@/stores/library';
import { NavItem } from './NavItem';
import { SidebarFolders } from './SidebarFolders';
import { UpdateNotice } from './UpdateNotice';
import './sidebar.css';

const VIEWS: [kind: keyof typeof VIEW_LABELS, Icon: LucideIcon][] = [
  ['all', Layers],
  ['favorites', Star],
  ['review', CalendarClock],
  ['approval', FileClock],
  ['reusable', Repeat],
  ['unfiled', Inbox],
];

export function Sidebar() {
  const view = useLibrary((library) => library.view);
  const tags = useLibrary((library) => library.tags);
  const reviewDue = useLibrary((library) => library.reviewDue);
  const awaitingApproval = useLibrary((library) => library.awaitingApproval);
  const { pathname } = useLocation();
  const inLibrary = pathname === routes.library;
  const counts: Partial<Record<LibraryView['kind'], number>> = {
    review: reviewDue || undefined,
    approval: awaitingApproval || undefined,
  };

  const show = (next: LibraryView) => {
    useLibrary.getState().setView(next);
    goTo(routes.library);
  };
  const isShown = (other: LibraryView) => inLibrary && sameView(view, other);

  return (
    <nav aria-label="Main" className="sidebar">
      <div className="sidebar-mark">
        <span>
          <MousePointerClick aria-hidden="true" />
        </span>
        Dovra
      </div>
      <div className="sidebar-body">
        <NavItem
          icon={<Search />}
          label="Search"
          hint="Ctrl+Shift+F"
          active={pathname === routes.search()}
          onClick={() => goTo(routes.search())}
        />
        {VIEWS.map(([kind, Icon]) => (
          <NavItem
            key={kind}
            icon={<Icon />}
            label={VIEW_LABELS[kind]}
            active={isShown({ kind })}
            count={counts[kind]}
            onClick={() => show({ kind })}
            onDrop={kind === 'unfiled' ? (event) => dropInto(null, event) : undefined}
          />
        ))}
        <SidebarFolders
          selectedId={inLibrary && view.kind === 'folder' ? view.id : null}
          onSelect={(id) => show({ kind: 'folder', id })}
        />
        {tags.length > 0 && (
          <section aria-label="Tags">
            <div className="sidebar-heading">
              <h2>Tags</h2>
            </div>
            {tags.map(({ tag, count }) => (
              <NavItem
                key={tag}
                icon={<Tag />}
                label={tag}
                count={count}
                active={isShown({ kind: 'tag', tag })}
                onClick={() => show({ kind: 'tag', tag })}
              />
            ))}
          </section>
        )}
      </div>
      <UpdateNotice />
      <div className="sidebar-foot">
        <NavItem
          icon={<Settings />}
          label="Settings"
          active={pathname === routes.settings()}
          onClick={() => goTo(routes.settings())}
        />
      </div>
    </nav>
  );
}
