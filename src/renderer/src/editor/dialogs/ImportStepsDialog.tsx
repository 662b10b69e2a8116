import type { GuideSummary, Step } from '@shared/records';
import { flattenSteps } from '@shared/steptree';
import { useEffect, useMemo, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Field } from '@/components/ui/Field';
import { Modal } from '@/components/ui/Modal';
import { Select } from '@/components/ui/Select';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { editorActions } from '../commands';
import type { InsertionPoint } from '../insertionPoint';
import { useEditor } from '../store';
import { TickedStep } from './TickedStep';
import { withTick } from './withTick';
import './importSteps.css';

interface ImportStepsDialogProps {
  at: InsertionPoint;
  onClose: () => void;
}

/** Copies steps of another guide into the open one. */
export function ImportStepsDialog({ at, onClose }: ImportStepsDialogProps) {
  const guides = useOtherGuides();
  const [chosenSource, setSource] = useState<string | null>(null);
  const source = chosenSource ?? guides[0]?.id;
  const steps = useStepsOf(source);
  const [ticked, setTicked] = useState<readonly string[]>([]);
  const outline = useMemo(() => {
    const byId = new Map(steps.map((step) => [step.id, step]));
    return flattenSteps(steps).map((item) => ({ ...item, step: byId.get(item.id)! }));
  }, [steps]);
  const all = steps.length > 0 && ticked.length === steps.length;

  const run = async () => {
    if (await editorActions.importSteps([...ticked], at)) onClose();
  };

  return (
    <Modal
      title="Import steps from another guide"
      width={640}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" disabled={ticked.length === 0} onClick={run}>
            Import{ticked.length > 0 && ` ${plural(ticked.length, 'step')}`}
          </Button>
        </>
      }
    >
      {guides.length === 0 ? (
        <p className="import-none">No other guides have steps yet.</p>
      ) : (
        <div className="import-steps">
          <Field label="Guide">
            {(control) => (
              <Select
                {...control}
                aria-label="Guide to import from"
                value={source}
                onChange={(event) => {
                  setSource(event.target.value);
                  setTicked([]);
                }}
              >
                {guides.map(({ id, title, stepCount }) => (
                  <option key={id} value={id}>
                    {title} ({plural(stepCount, 'step')})
                  </option>
                ))}
              </Select>
            )}
          </Field>
          <div className="import-hint">
            <span>Choose steps. Substeps come along with their parent.</span>
            <button type="button" onClick={() => setTicked(all ? [] : steps.map((step) => step.id))}>
              {all ? 'Select none' : 'Select all'}
            </button>
          </div>
          <ul className="ticked-steps import-list">
            {outline.map(({ id, depth, number, step }) => (
              <TickedStep
                key={id}
                step={step}
                label={`${number} ${step.title || 'Untitled step'}`.trim()}
                checked={ticked.includes(id)}
                onChange={(on) => setTicked(withTick(ticked, id, on))}
                indent={depth * 18}
                number={number}
              />
            ))}
          </ul>
        </div>
      )}
    </Modal>
  );
}

/** Those with steps, the newest change first. */
function useOtherGuides(): GuideSummary[] {
  const openId = useEditor((state) => state.guideId);
  const [guides, setGuides] = useState<GuideSummary[]>([]);
  useEffect(() => {
    void attempt(async () => {
      const list = await api.guides.list({ sortBy: 'updatedAt', sortDir: 'desc' });
      setGuides(list.filter(({ id, stepCount }) => id !== openId && stepCount > 0));
    });
  }, [openId]);
  return guides;
}

function useStepsOf(guideId: string | undefined): Step[] {
  const [loaded, setLoaded] = useState<{ guideId: string; steps: Step[] } | null>(null);
  useEffect(() => {
    if (!guideId) return;
    let current = true;
    void attempt(async () => {
      const steps = await api.steps.list(guideId);
      if (current) setLoaded({ guideId, steps });
    });
    return () => {
      current = false;
    };
  }, [guideId]);
  return loaded && loaded.guideId === guideId ? loaded.steps : [];
}
