import type { AiStatus } from '@shared/ai/types';
import { Checkbox } from '@/components/ui/Checkbox';
import { Field } from '@/components/ui/Field';
import { Radios } from '@/components/ui/Radios';
import { Select } from '@/components/ui/Select';
import { useEditor } from '@/editor/store';
import type { WriterMode, WriterOptions } from './plan';

interface OptionsViewProps {
  mode: WriterMode;
  status: AiStatus;
  /** The words said in a recording go along. */
  narrated: boolean;
  /** `selected` is absent when the dialog was opened for no particular steps. */
  counts: { selected?: number; all: number };
  options: WriterOptions;
  onChange: (patch: Partial<WriterOptions>) => void;
}

export function OptionsView({ mode, status, narrated, counts, options, onChange }: OptionsViewProps) {
  const nothingSelected = useEditor((state) => state.selected.length === 0);
  const improve = mode === 'improve';
  const tick = (
    name: Exclude<keyof WriterOptions, 'steps' | 'what' | 'titlesOf'>,
    label: string,
    note?: string,
  ) => (
    <Checkbox checked={options[name]} onChange={(on) => onChange({ [name]: on })}>
      {label}
      {note && <small className="ai-dialog-note">{note}</small>}
    </Checkbox>
  );

  return (
    <>
      <p>
        Dovra sends each step's context
        {status.sendScreenshots && ' and its screenshot (with blurs and redactions burned in)'}
        {narrated && ', and the words said in the video for that step,'} to {status.label} and suggests a
        title and description. You review everything before it changes.
      </p>
      <Radios
        label="Steps"
        value={options.steps}
        options={[
          ...(counts.selected === undefined
            ? []
            : [{ value: 'selected', label: `Selected steps (${counts.selected})` } as const]),
          { value: 'all', label: `All steps (${counts.all})` },
        ]}
        onChange={(steps) => onChange({ steps })}
      />
      <Field label={improve ? 'Improve' : 'Write'}>
        {(control) => (
          <Select
            {...control}
            className="step-writer-what"
            value={options.what}
            onChange={({ target }) => onChange({ what: target.value as WriterOptions['what'] })}
          >
            <option value="both">
              {improve ? 'Step titles and instructions' : 'Titles and descriptions'}
            </option>
            <option value="titles">Titles only</option>
            <option value="descriptions">{improve ? 'Instructions only' : 'Descriptions only'}</option>
          </Select>
        )}
      </Field>
      <details open={!improve} className="step-writer-more">
        <summary>More options</summary>
        {status.sendScreenshots && (
          <>
            {tick(
              'hideSensitive',
              'Hide sensitive information in the screenshots before they are sent (emails, phone and card numbers, keys)',
              'The blurs are added to the screenshots in your guide, so exports hide them too. If the check can’t run, nothing is sent.',
            )}
            {tick(
              'screenBefore',
              'Also show the screen before each step, so it can describe what changed',
              'Best for guides made from a video, where nothing marks the click. Uses more of your AI allowance.',
            )}
          </>
        )}
        {!improve && tick('introduction', 'Also write the guide title and introduction')}
        {tick('alt', 'Also write alt text for screenshots (read aloud by screen readers in exports)')}
        {tick(
          'keepMine',
          'Keep text I wrote myself (only replace automatic titles like “Click here” and empty descriptions)',
        )}
      </details>
      <p className="ai-dialog-note">
        Nothing changes until you review and apply. You can skip individual steps and undo the whole batch.
      </p>
      {nothingSelected && counts.selected === undefined && (
        <p className="ai-dialog-note">Tip: select steps in the outline to write only those.</p>
      )}
    </>
  );
}
