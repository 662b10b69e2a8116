import type { Branch, Step } from '@shared/records';
import { Split, X } from 'lucide-react';
import { CommitLine } from '@/components/CommitField';
import { IconButton } from '@/components/ui/IconButton';
import { Select } from '@/components/ui/Select';
import { attempt } from '@/lib/actions';
import { editorActions } from '../commands';
import { useEditor } from '../store';
import './choices.css';

/** Where the reader goes on from this step, depending on what they see. */
export function Choices({ step }: { step: Step }) {
  return step.settings.branches.length > 0 && <ChoicesBox step={step} />;
}

function ChoicesBox({ step }: { step: Step }) {
  const { branches } = step.settings;
  const targets = useTargets(step.id);
  const write = (id: string, change: Partial<Branch>) =>
    editorActions.setBranches(step, (stored) =>
      stored.map((branch) => (branch.id === id ? { ...branch, ...change } : branch)),
    );
  const remove = (id: string) =>
    editorActions.setBranches(step, (stored) => stored.filter((branch) => branch.id !== id));

  return (
    <fieldset aria-label="Choices" className="choices">
      <strong>
        <Split aria-hidden="true" />
        Choose your path
      </strong>
      {branches.map(({ id, label, target }, place) => (
        <div key={id} className="choices-row">
          <span className="choices-condition">
            If
            <CommitLine
              aria-label={`Choice ${place + 1} condition`}
              placeholder="you see an error message"
              data-branch={id}
              value={label}
              onCommit={(text) => write(id, { label: text })}
            />
          </span>
          <span className="choices-target">
            go to
            <Select
              aria-label={`Choice ${place + 1} target`}
              value={target}
              onChange={(event) => attempt(() => write(id, { target: event.target.value }))}
            >
              {!targets.some((option) => option.id === target) && (
                <option value={target} disabled>
                  Deleted step
                </option>
              )}
              {targets.map((option) => (
                <option key={option.id} value={option.id}>
                  {option.text}
                </option>
              ))}
            </Select>
            <IconButton label={`Remove choice ${place + 1}`} onClick={() => attempt(() => remove(id))}>
              <X />
            </IconButton>
          </span>
        </div>
      ))}
    </fieldset>
  );
}

function useTargets(ownId: string): { id: string; text: string }[] {
  const flat = useEditor((state) => state.flat);
  const steps = useEditor((state) => state.steps);
  const titles = new Map(steps.map((step) => [step.id, step.title || 'Untitled step']));
  const others = flat
    .filter(({ id }) => id !== ownId)
    .map(({ id, number }) => ({ id, text: `${number && `Step ${number}: `}${titles.get(id)}` }));
  return [...others, { id: 'end', text: 'The end (done)' }];
}
