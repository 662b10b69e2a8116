import { useState } from 'react';
import { useSearchParams } from 'react-router';
import { SearchField } from '@/components/ui/SearchField';
import { moveFocus } from '@/lib/moveFocus';
import { findSections, type SettingsSection, sectionFor } from './sections';
import '@/components/sidebar/navItem.css';
import './settingsPage.css';

export function SettingsPage() {
  const [address, setAddress] = useSearchParams();
  const [query, setQuery] = useState('');
  const shown = sectionFor(address.get('tab') ?? '');
  const found = findSections(query);
  // Going back leaves the settings, however many sections were opened.
  const open = ({ id }: SettingsSection) => setAddress({ tab: id }, { replace: true });

  return (
    <div className="settings">
      <div className="settings-side">
        <h2>Settings</h2>
        <SearchField
          aria-label="Search settings"
          placeholder="Search settings"
          value={query}
          onChange={(event) => setQuery(event.target.value)}
          onKeyDown={(event) => {
            if (event.key === 'Enter' && found[0]) open(found[0]);
            if (event.key === 'Escape') setQuery('');
          }}
        />
        {found.length > 0 ? (
          <SectionList sections={found} shown={shown} onOpen={open} />
        ) : (
          <p className="settings-none">No settings match “{query}”.</p>
        )}
      </div>
      <div key={shown.id} role="tabpanel" aria-label={shown.label} className="settings-page">
        <div className="settings-content">{shown.render()}</div>
      </div>
    </div>
  );
}

interface SectionListProps {
  /** At least one. */
  sections: SettingsSection[];
  shown: SettingsSection;
  onOpen: (section: SettingsSection) => void;
}

function SectionList({ sections, shown, onOpen }: SectionListProps) {
  const groups = new Set(sections.map(({ group }) => group));
  // Tab reaches the list once; arrow keys move inside it.
  const reached = sections.includes(shown) ? shown : sections[0];
  return (
    <div
      role="tablist"
      aria-label="Settings"
      aria-orientation="vertical"
      className="settings-sections"
      onKeyDown={(event) => moveFocus(event, event.currentTarget, '[role="tab"]')}
    >
      {[...groups].map((group) => (
        <div key={group} className="settings-group">
          <span className="settings-group-name">{group}</span>
          {sections
            .filter((section) => section.group === group)
            .map((section) => (
              <button
                key={section.id}
                type="button"
                role="tab"
                aria-selected={section === shown}
                tabIndex={section === reached ? 0 : -1}
                className="nav-item settings-section"
                onClick={() => onOpen(section)}
              >
                {section.icon}
                {section.label}
              </button>
            ))}
        </div>
      ))}
    </div>
  );
}
