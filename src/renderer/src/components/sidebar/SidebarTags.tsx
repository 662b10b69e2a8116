import { Tag } from 'lucide-react';
import { useLibrary } from '@/stores/library';
import { NavItem } from './NavItem';

/** Of thousands of tags, only the parts in sight take part in painting the window. */
const PART = 50;
/** As in the style sheet. */
const ITEM_HEIGHT = 30;

interface SidebarTagsProps {
  selected: string | null;
  onSelect: (tag: string) => void;
}

export function SidebarTags({ selected, onSelect }: SidebarTagsProps) {
  const tags = useLibrary((library) => library.tags);
  if (!tags.length) return null;
  const parts = Array.from({ length: Math.ceil(tags.length / PART) }, (_, place) =>
    tags.slice(place * PART, (place + 1) * PART),
  );
  return (
    <section aria-label="Tags">
      <div className="sidebar-heading">
        <h2>Tags</h2>
      </div>
      {parts.map((part, place) => (
        <div
          key={place}
          className="sidebar-tags"
          style={{ containIntrinsicHeight: part.length * ITEM_HEIGHT }}
        >
          {part.map(({ tag, count }) => (
            <NavItem
              key={tag}
              icon={<Tag />}
              label={tag}
              count={count}
              active={tag === selected}
              onClick={() => onSelect(tag)}
            />
          ))}
        </div>
      ))}
    </section>
  );
}
