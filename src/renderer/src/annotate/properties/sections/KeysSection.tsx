import { parseKeys } from '@shared/annotations/shapes';
import { useState } from 'react';
import { inputClass } from '@/components/ui/inputClass';
import { apply, applyFields, ofKind, type Shown } from '../apply';
import { Row, Section, Segmented, Slider } from '../controls';

const PRESETS = ['Ctrl+C', 'Ctrl+V', 'Ctrl+Z', 'Enter', 'Tab', 'Esc', 'Win', 'Alt+Tab', 'Ctrl+Shift+Esc'];

export function KeysSection({ mark, defaults }: Shown<'keys'>) {
  // The text as typed, while the field has the focus: a trailing "+" is no key yet.
  const [draft, setDraft] = useState<string | null>(null);
  const { size, dark } = mark ?? defaults.keys;

  function setText(text: string): void {
    const keys = parseKeys(text);
    apply(ofKind('keys', keys.length > 0 ? { keys } : {}), { keys: { ...defaults.keys, text } });
  }

  return (
    <Section title="Keys">
      <Row label="Keys">
        <input
          className={inputClass}
          aria-label="Keys to show"
          placeholder="Ctrl+Shift+S"
          spellCheck={false}
          value={draft ?? mark?.keys.join('+') ?? defaults.keys.text}
          onChange={({ target }) => {
            setDraft(target.value);
            setText(target.value);
          }}
          onBlur={() => setDraft(null)}
        />
      </Row>
      <div className="props-wrap">
        {PRESETS.map((text) => (
          <button key={text} type="button" className="props-check" onClick={() => setText(text)}>
            {text}
          </button>
        ))}
      </div>
      <Slider
        label="Size"
        min={16}
        max={96}
        value={size}
        onChange={(size) => applyFields('keys', { size })}
      />
      <Segmented
        label="Theme"
        value={dark}
        options={[
          [false, 'Light'],
          [true, 'Dark'],
        ]}
        onChange={(dark) => applyFields('keys', { dark })}
      />
    </Section>
  );
}
