import { Repeat } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Modal } from '@/components/ui/Modal';
import { SearchField } from '@/components/ui/SearchField';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { useSharedSets } from '@/stores/shared';
import { editorActions } from '../commands';
import type { InsertionPoint } from '../insertionPoint';
import './sharedPicker.css';

interface SharedPickerProps {
  at: InsertionPoint;
  onClose: () => void;
}

/** Puts a linked copy of a reusable step set into the guide. */
export function SharedPicker({ at, onClose }: SharedPickerProps) {
  const { sets, loaded, load } = useSharedSets();
  const [search, setSearch] = useState('');
  const wanted = search.trim().toLowerCase();
  useEffect(() => {
    void attempt(load);
  }, [load]);

  const insert = (setId: string) => {
    onClose();
    void editorActions.insertShared(setId, at);
  };

  return (
    <Modal title="Insert reusable steps" width={520} onClose={onClose}>
      {loaded && sets.length === 0 ? (
        <div className="shared-none">
          <Repeat aria-hidden="true" size={20} />
          <p>
            No reusable steps yet. Select steps in any guide and choose <strong>Make reusable…</strong> from
            the step menu.
          </p>
        </div>
      ) : (
        <>
          <SearchField
            autoFocus
            aria-label="Find reusable steps"
            placeholder="Find reusable steps"
            value={search}
            onChange={(event) => setSearch(event.target.value)}
          />
          <ul aria-label="Reusable steps" className="shared-list">
            {sets
              .filter(({ title }) => title.toLowerCase().includes(wanted))
              .map(({ id, title, stepCount }) => (
                <li key={id}>
                  <Repeat aria-hidden="true" />
                  <div>
                    <strong>{title}</strong>
                    <span>{plural(stepCount, 'step')}</span>
                  </div>
                  <Button variant="primary" aria-label={`Insert ${title}`} onClick={() => insert(id)}>
                    Insert
                  </Button>
                </li>
              ))}
          </ul>
        </>
      )}
    </Modal>
  );
}
