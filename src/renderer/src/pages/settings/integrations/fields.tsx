import { type PublishTarget, targetLabel } from '@shared/publish';
import { KeyRound, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { inputClass } from '@/components/ui/inputClass';
import { Pill } from '@/components/ui/Pill';
import { DestinationPicker } from '@/export/publish/DestinationPicker';
import { Row } from '../layout';

const isEnter = ({ key, nativeEvent }: KeyboardEvent) => key === 'Enter' && !nativeEvent.isComposing;

interface TextFieldProps {
  label: string;
  value: string;
  placeholder?: string;
  onChange: (text: string) => void;
  className?: string;
}

/** Saves with Enter or when it is left, never while typing: half an address must not become the site. */
export function TextField({
  label,
  value,
  placeholder,
  onChange,
  className = 'settings-box-wide',
}: TextFieldProps) {
  const [draft, setDraft] = useState(value);
  useEffect(() => setDraft(value), [value]);
  return (
    <input
      type="text"
      aria-label={label}
      className={`${inputClass} ${className}`}
      placeholder={placeholder}
      spellCheck={false}
      value={draft}
      onChange={({ target }) => setDraft(target.value)}
      onBlur={() => draft !== value && onChange(draft.trim())}
      onKeyDown={(event) => isEnter(event) && event.currentTarget.blur()}
    />
  );
}

interface SecretFieldProps {
  label: string;
  saved: boolean;
  /** Null removes the credential. */
  onSave: (secret: string | null) => Promise<void>;
}

export function SecretField({ label, saved, onSave }: SecretFieldProps) {
  const [text, setText] = useState('');
  const save = async (secret: string | null) => {
    await onSave(secret);
    setText('');
  };
  return (
    <>
      {saved && (
        <Pill tone="good">
          <KeyRound aria-hidden="true" size={12} />
          Saved
        </Pill>
      )}
      <input
        type="password"
        aria-label={label}
        className={`${inputClass} settings-box`}
        autoComplete="off"
        spellCheck={false}
        placeholder={saved ? 'Replace…' : 'Paste here'}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={(event) => isEnter(event) && text.trim() && save(text)}
      />
      <Button variant="primary" disabled={!text.trim()} onClick={() => save(text)}>
        Save
      </Button>
      {saved && (
        <IconButton label={`Remove ${label.toLowerCase()}`} onClick={() => save(null)}>
          <X />
        </IconButton>
      )}
    </>
  );
}

interface ParentRowProps {
  target: PublishTarget;
  title: string;
  description?: string;
  value: string;
  onChange: (text: string) => void;
  canPick: boolean;
}

export function ParentRow({ target, title, description, value, onChange, canPick }: ParentRowProps) {
  const [picking, setPicking] = useState(false);
  const open = picking && canPick;
  return (
    <>
      <Row title={title} description={description}>
        <TextField
          label={`${targetLabel(target)} ${title.toLowerCase()}`}
          className="settings-box"
          placeholder={target === 'notion' ? 'https://www.notion.so/…' : 'Page id'}
          value={value}
          onChange={onChange}
        />
        <Button disabled={!canPick} onClick={() => setPicking(!open)}>
          {open ? 'Done' : 'Choose…'}
        </Button>
      </Row>
      {open && (
        <div className="integration-opened">
          <DestinationPicker
            target={target}
            onPick={({ id }) => {
              onChange(id);
              setPicking(false);
            }}
          />
        </div>
      )}
    </>
  );
}
