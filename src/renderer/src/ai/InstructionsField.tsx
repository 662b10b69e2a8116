import { MAX_INSTRUCTIONS } from '@shared/ai/types';
import { useDraft } from '@/components/CommitField';
import { CharacterCount } from '@/components/ui/CharacterCount';
import { inputClass } from '@/components/ui/inputClass';
import type { DraftRules, SaveText } from '@/lib/draft';
import './instructionsField.css';

const NEAR_LIMIT = 1800;
const RULES: DraftRules = { pauseMs: 600, savesBlank: true };

interface InstructionsFieldProps {
  label: string;
  value: string;
  placeholder: string;
  onSave: SaveText;
}

/** Standing instructions for the AI assistant. */
export function InstructionsField({ label, value, placeholder, onSave }: InstructionsFieldProps) {
  const { revert: _, ...field } = useDraft(value, onSave, RULES);
  return (
    <div className="instructions-field">
      <textarea
        aria-label={label}
        rows={5}
        maxLength={MAX_INSTRUCTIONS}
        placeholder={placeholder}
        className={inputClass}
        {...field}
      />
      <CharacterCount length={field.value.length} limit={MAX_INSTRUCTIONS} warnAbove={NEAR_LIMIT} />
    </div>
  );
}
