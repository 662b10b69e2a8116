import type { TagChange } from '@shared/library';
import { Tag, X } from 'lucide-react';
import { type FormEvent, useId, useRef, useState } from 'react';
import { attempt } from '@/lib/actions';
import { coalesced } from '@/lib/coalesced';
import { plural } from '@/lib/format';
import { recordReportError } from '@/lib/reportErrors';
import { useApiEvent } from '@/lib/useApiEvent';
import { useLibrary } from '@/stores/library';
import { Button } from './ui/Button';
import { IconButton } from './ui/IconButton';
import { inputClass } from './ui/inputClass';
import { Modal } from './ui/Modal';
import './tagsDialog.css';

interface TagsDialogProps {
  guideIds: string[];
  onClose: () => void;
}

const MOST_SUGGESTIONS = 12;

/** Tags of one or more guides. Each change is saved at once. */
export function TagsDialog({ guideIds, onClose }: TagsDialogProps) {
  const known = useLibrary((library) => library.tags);
  const [guides, setGuides] = useState(() =>
    useLibrary.getState().guides.filter(({ id }) => guideIds.includes(id)),
  );
  const [text, setText] = useState('');
  const [kept, setKept] = useState<string | null>(null);
  const field = useRef<HTMLInputElement>(null);
  const completions = useId();

  // The library's list loses a guide with the tag whose view is open.
  const [load] = useState(() => coalesced(async () => setGuides(await api.guides.list({ ids: guideIds }))));
  useApiEvent('library-changed', () => {
    load().catch((error) => recordReportError('Loading tags', error));
  });

  /** By their lower case: a tag in two spellings is one, and is removed as one. */
  const current = new Map<string, { tag: string; count: number }>();
  for (const tag of guides.flatMap(({ tags }) => tags)) {
    const key = tag.toLowerCase();
    const { tag: first, count } = current.get(key) ?? { tag, count: 0 };
    current.set(key, { tag: first, count: count + 1 });
  }
  const suggestions = known.map(({ tag }) => tag).filter((tag) => !current.has(tag.toLowerCase()));
  const subject =
    guideIds.length === 1 ? `“${guides[0]?.title ?? 'guide'}”` : plural(guideIds.length, 'guide');

  const change = async (tags: TagChange) => {
    // The pressed button may be gone afterwards.
    field.current?.focus();
    await attempt(() => api.guides.setTags(guideIds, tags));
  };
  const add = async (typed: string) => {
    const tag = typed.replace(/\s+/g, ' ').trim();
    if (!tag) return;
    const spelling = current.get(tag.toLowerCase())?.tag ?? tag;
    setKept(spelling === tag ? null : spelling);
    // The next tag may be typed while this one is saved.
    setText('');
    await change({ add: [spelling] });
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void add(text);
  };

  return (
    <Modal title={`Tags for ${subject}`} onClose={onClose} footer={<Button onClick={onClose}>Done</Button>}>
      {/* biome-ignore lint/a11y/useSemanticElements: a group of marks, not of form fields */}
      <div role="group" aria-label="Current tags" className="tags-current">
        {[...current.values()]
          .sort((a, b) => a.tag.localeCompare(b.tag))
          .map(({ tag, count }) => (
            <span key={tag} className="tags-chip">
              <Tag aria-hidden="true" size={12} />
              <span className="tags-name">{tag}</span>
              {count < guideIds.length && <span className="tags-count">({count})</span>}
              <IconButton
                label={`Remove ${tag}`}
                className="tags-remove"
                onClick={() => change({ remove: [tag] })}
              >
                <X size={12} />
              </IconButton>
            </span>
          ))}
        {!current.size && <p className="tags-none">No tags yet.</p>}
      </div>
      <form className="tags-form" onSubmit={submit}>
        <input
          ref={field}
          // biome-ignore lint/a11y/noAutofocus: the dialog is opened to type in it
          autoFocus
          type="text"
          aria-label="New tag"
          placeholder="Add a tag, e.g. onboarding"
          className={inputClass}
          list={completions}
          value={text}
          onChange={(event) => {
            setText(event.target.value);
            setKept(null);
          }}
        />
        <datalist id={completions}>
          {suggestions.map((tag) => (
            <option key={tag} value={tag} />
          ))}
        </datalist>
        <Button type="submit" disabled={!text.trim()}>
          Add
        </Button>
      </form>
      <p role="status" className="tags-kept">
        {kept && `already there as “${kept}”`}
      </p>
      {suggestions.length > 0 && (
        <div className="tags-suggestions">
          {suggestions.slice(0, MOST_SUGGESTIONS).map((tag) => (
            <button key={tag} type="button" className="tags-suggestion" onClick={() => add(tag)}>
              + {tag}
            </button>
          ))}
        </div>
      )}
    </Modal>
  );
}
