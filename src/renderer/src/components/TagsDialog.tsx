import type { TagChange } from '@shared/library';
import { Tag, X } from 'lucide-react';
import { type FormEvent, useId, useRef, useState } from 'react';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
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
  const library = useLibrary();
  const [text, setText] = useState('');
  const field = useRef<HTMLInputElement>(null);
  const completions = useId();

  const guides = library.guides.filter(({ id }) => guideIds.includes(id));
  const counts = new Map<string, number>();
  for (const tag of guides.flatMap(({ tags }) => tags)) counts.set(tag, (counts.get(tag) ?? 0) + 1);
  const current = [...counts.keys()].sort((a, b) => a.localeCompare(b));
  const suggestions = library.tags.map(({ tag }) => tag).filter((tag) => !counts.has(tag));
  const subject =
    guideIds.length === 1 ? `“${guides[0]?.title ?? 'guide'}”` : plural(guideIds.length, 'guide');

  const change = async (tags: TagChange) => {
    // The pressed button may be gone afterwards.
    field.current?.focus();
    await attempt(() => api.guides.setTags(guideIds, tags));
  };
  const add = async (tag: string) => {
    if (!tag.trim()) return;
    // The next tag may be typed while this one is saved.
    setText('');
    await change({ add: [tag.trim()] });
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void add(text);
  };

  return (
    <Modal title={`Tags for ${subject}`} onClose={onClose} footer={<Button onClick={onClose}>Done</Button>}>
      {/* biome-ignore lint/a11y/useSemanticElements: a group of marks, not of form fields */}
      <div role="group" aria-label="Current tags" className="tags-current">
        {current.map((tag) => {
          const count = counts.get(tag) as number;
          return (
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
          );
        })}
        {!current.length && <p className="tags-none">No tags yet.</p>}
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
          onChange={(event) => setText(event.target.value)}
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
