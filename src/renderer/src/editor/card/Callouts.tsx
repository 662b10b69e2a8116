import type { BlockPosition, BlockType, Callout, Step } from '@shared/records';
import { X } from 'lucide-react';
import { CommitInput, CommitTextarea } from '@/components/CommitField';
import { IconButton } from '@/components/ui/IconButton';
import { attempt } from '@/lib/actions';
import { editorActions } from '../commands';
import { CALLOUT_TYPES, POSITIONS } from './calloutTypes';
import { useFocusCarried } from './useFocusCarried';
import './callouts.css';

/** The step's callouts at one of its six places. */
export function Callouts({ step, position }: { step: Step; position: BlockPosition }) {
  return step.settings.textBlocks
    .filter((callout) => callout.position === position)
    .map((callout) => <EditableCallout key={callout.id} step={step} callout={callout} />);
}

function EditableCallout({ step, callout }: { step: Step; callout: Callout }) {
  const { id, type, position, title, description } = callout;
  const { label, Icon } = CALLOUT_TYPES.find((each) => each.type === type) ?? CALLOUT_TYPES[0]!;
  const positionControl = useFocusCarried<HTMLSelectElement>(`${step.id} ${id}`);

  const write = (change: Partial<Callout>, undoLabel?: string) =>
    editorActions.updateCallouts(
      step,
      (callouts) => callouts.map((other) => (other.id === id ? { ...other, ...change } : other)),
      undoLabel,
    );
  const remove = () =>
    editorActions.updateCallouts(
      step,
      (callouts) => callouts.filter((other) => other.id !== id),
      'Remove callout',
    );

  return (
    <div role="note" aria-label={`${label} callout`} className={`callout callout-${type}`}>
      <Icon className="callout-icon" aria-hidden="true" />
      <div className="callout-texts">
        <CommitInput
          aria-label="Callout title"
          placeholder={label}
          className="callout-title quiet-field"
          value={title}
          onCommit={(text) => write({ title: text })}
        />
        <CommitTextarea
          aria-label="Callout text"
          data-callout={id}
          placeholder="Write a note, tip or warning…"
          rows={1}
          className="callout-text quiet-field"
          value={description}
          onCommit={(text) => write({ description: text })}
        />
      </div>
      <div className="callout-controls">
        <select
          aria-label="Callout type"
          value={type}
          onChange={({ target }) =>
            attempt(() => write({ type: target.value as BlockType }, 'Change callout type'))
          }
        >
          {CALLOUT_TYPES.map((each) => (
            <option key={each.type} value={each.type}>
              {each.label}
            </option>
          ))}
        </select>
        <select
          ref={positionControl}
          aria-label="Callout position"
          value={position}
          onChange={({ target }) =>
            attempt(() => write({ position: target.value as BlockPosition }, 'Move callout'))
          }
        >
          {POSITIONS.map((each) => (
            <option key={each.value} value={each.value}>
              {each.label}
            </option>
          ))}
        </select>
        <IconButton label="Remove callout" className="callout-remove" onClick={() => attempt(remove)}>
          <X />
        </IconButton>
      </div>
    </div>
  );
}
