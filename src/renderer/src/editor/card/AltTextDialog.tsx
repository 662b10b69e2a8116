import type { Step } from '@shared/records';
import { Sparkles } from 'lucide-react';
import { useId, useState } from 'react';
import { useAiStatus } from '@/ai/store';
import { writeAltText } from '@/ai/writeAltText';
import { Button } from '@/components/ui/Button';
import { CharacterCount } from '@/components/ui/CharacterCount';
import { inputClass } from '@/components/ui/inputClass';
import { Modal } from '@/components/ui/Modal';
import { Spinner } from '@/components/ui/Spinner';
import { tooltip } from '@/components/ui/tooltip';
import { attempt } from '@/lib/actions';
import { editorActions } from '../commands';
import './altTextDialog.css';

const MOST_CHARACTERS = 300;

interface AltTextDialogProps {
  step: Step;
  /** The card's. */
  label: string;
  onClose: () => void;
}

export function AltTextDialog({ step, label, onClose }: AltTextDialogProps) {
  const stored = step.settings.altText;
  const [text, setText] = useState(stored);
  const help = useId();
  const { app = 'app', element } = step.capture ?? {};

  const ready = useAiStatus()?.ready;
  const [writing, setWriting] = useState(false);

  const write = async () => {
    setWriting(true);
    await attempt(async () => setText(await writeAltText(step, /^Step (.*)/.exec(label)?.[1] ?? '')));
    setWriting(false);
  };

  const save = () => {
    const altText = text.trim();
    if (altText !== stored) void attempt(() => editorActions.setAltText(step, altText));
    onClose();
  };

  return (
    <Modal
      title={`Alt text for ${label.toLowerCase()}`}
      width={520}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" onClick={save}>
            Save
          </Button>
        </>
      }
    >
      <div className="alt-text">
        <p id={help}>
          What the screenshot shows, for people using a screen reader. Used in web pages, the help-center
          site, Word and Markdown exports. Leave it empty to use the step title.
        </p>
        <textarea
          ref={startWriting}
          aria-label="Alt text"
          aria-describedby={help}
          rows={3}
          maxLength={MOST_CHARACTERS}
          // The answer takes the place of the text.
          readOnly={writing}
          className={inputClass}
          placeholder={`e.g. The ${app} window with the ${element?.name ? `“${element.name}” ` : ''}button highlighted.`}
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        <div className="alt-text-tools">
          <Button
            disabled={writing || !ready}
            {...(!ready && tooltip('Set up AI in Settings → AI'))}
            onClick={write}
          >
            {writing ? <Spinner /> : <Sparkles />} Write with AI
          </Button>
          <CharacterCount length={text.length} limit={MOST_CHARACTERS} />
        </div>
      </div>
    </Modal>
  );
}

const startWriting = (field: HTMLTextAreaElement | null) => field?.focus();
