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
  Video,
} from 'lucide-react';
import { useLocation } from 'react-router';
import { type LibraryView, VIEW_LABELS } from '@/lib/libraryView';
import { goTo, routes } from '@/lib/routes';
import { useLibrary } from '@/stores/library';
import { openVideoRecorder } from '../videoRecorder/VideoRecorderHost';
import { dropInto } from './dropInto';
import { NavItem } from './NavItem';
import { SidebarFolders } from './SidebarFolders';
import { SidebarTags } from './SidebarTags';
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

  return (
    <nav aria-label="Main" className="sidebar">
      <div className="sidebar-mark">
        <span>
          <MousePointerClick aria-hidden="true" />
        </span>
        Dovra
      </div>
      <div className="sidebar-body">
        <NavItem icon={<Video />} label="Record a video" active={false} onClick={openVideoRecorder} />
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
            active={inLibrary && view.kind === kind}
            count={counts[kind]}
            onClick={() => show({ kind })}
            onDrop={kind === 'unfiled' ? (event) => dropInto(null, event) : undefined}
          />
        ))}
        <SidebarFolders
          selectedId={inLibrary && view.kind === 'folder' ? view.id : null}
          onSelect={(id) => show({ kind: 'folder', id })}
        />
        <SidebarTags
          selected={inLibrary && view.kind === 'tag' ? view.tag : null}
          onSelect={(tag) => show({ kind: 'tag', tag })}
        />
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
