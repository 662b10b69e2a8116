import type { Guide } from '@shared/records';
import { useEffect, useMemo, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Modal } from '@/components/ui/Modal';
import { useEditor } from '@/editor/store';
import { errorMessage } from '@/lib/errorMessage';
import { plural } from '@/lib/format';
import { hasUnsavedEdits, useSaveRecovery } from '@/stores/unsavedEdits';
import { AiNotReady } from '../AiNotReady';
import { useAi } from '../store';
import { useAbort } from '../useAbort';
import { useVideoHints } from '../videoHints';
import { applySuggestions } from './applySuggestions';
import { generate, noReview, type Review } from './generate';
import { OptionsView } from './OptionsView';
import { candidatesOf, defaultOptions, isIncluded, type WriterMode } from './plan';
import { ReviewView } from './ReviewView';
import '../aiDialog.css';
import './stepWriter.css';

interface StepWriterDialogProps {
  guide: Guide;
  stepIds: readonly string[];
  mode?: WriterMode;
  titlesOf?: readonly string[];
  onClose: () => void;
}

/** Suggests titles, descriptions and alt text. The guide changes only when the person applies them. */
export function StepWriterDialog(props: StepWriterDialogProps) {
  const { guide, stepIds, mode = 'write', titlesOf, onClose } = props;
  const { status, refresh } = useAi();
  const steps = useEditor((state) => state.steps);
  const unsaved = useSaveRecovery((state) => hasUnsavedEdits(state, guide.id));
  const [hints] = useState(() => useVideoHints.getState().byGuide[guide.id]);
  const [options, setOptions] = useState(() => defaultOptions(mode, stepIds, hints, titlesOf));
  const [review, setReview] = useState(noReview);
  const [applying, setApplying] = useState(false);
  const run = useAbort();

  const show = (patch: Partial<Review>) => setReview((now) => ({ ...now, ...patch }));
  useEffect(
    () => void refresh().catch((error) => setReview({ ...noReview, error: errorMessage(error) })),
    [refresh],
  );

  const candidates = useMemo(() => candidatesOf(steps), [steps]);
  const selected = stepIds.length > 0 ? candidates.filter(({ step }) => stepIds.includes(step.id)) : null;
  const chosen = (options.steps === 'selected' && selected) || candidates;
  const included = review.rows?.filter(isIncluded) ?? [];
  const intro = review.intro?.include ? review.intro : null;
  const changes = included.length + (intro ? 1 : 0);
  const running = review.stage !== null;

  const start = () =>
    generate({ guide, candidates, chosen, options, hints, signal: run.start(), update: setReview });
  const stop = () => {
    run.stop();
    show({ stage: null });
  };
  const close = () => {
    run.stop();
    useVideoHints.getState().clear(guide.id);
    onClose();
  };
  const apply = async () => {
    show({ error: '' });
    setApplying(true);
    await applySuggestions(guide, mode, included, intro).then(close, (error) =>
      show({ error: errorMessage(error) }),
    );
    setApplying(false);
  };

  function footer() {
    if (!status?.ready) return <Button onClick={close}>Close</Button>;
    if (!review.rows)
      return (
        <>
          <Button onClick={close}>Cancel</Button>
          <Button variant="primary" disabled={chosen.length === 0 || unsaved} onClick={start}>
            {mode === 'improve' ? 'Preview improvements' : `Write ${plural(chosen.length, 'step')}`}
          </Button>
        </>
      );
    return (
      <>
        <Button
          // The second click of a double click on “Stop” must not throw away what is done.
          key={String(running)}
          disabled={applying}
          onClick={running ? stop : () => setReview(noReview)}
        >
          {running ? 'Stop' : 'Back'}
        </Button>
        <Button variant="primary" disabled={running || applying || unsaved || changes === 0} onClick={apply}>
          {applying ? 'Applying…' : `Apply${changes > 0 ? ` ${plural(changes, 'change')}` : ''}`}
        </Button>
      </>
    );
  }

  return (
    <Modal
      title={mode === 'improve' ? 'Improve guide' : 'Write steps with AI'}
      width={720}
      onClose={() => applying || close()}
      footer={footer()}
    >
      <div className="ai-dialog">
        {review.error && (
          <p role="alert" className="ai-dialog-error">
            {review.error}
          </p>
        )}
        {unsaved && (
          <p role="status" className="ai-dialog-warning">
            Finish saving your edits before generating or applying improvements.
          </p>
        )}
        {!status?.ready ? (
          <AiNotReady onNavigate={close} />
        ) : review.rows ? (
          <ReviewView {...review} rows={review.rows} mode={mode} update={setReview} />
        ) : (
          <OptionsView
            mode={mode}
            status={status}
            narrated={Object.keys(hints?.narration ?? {}).length > 0}
            counts={{ selected: selected?.length, all: candidates.length }}
            options={options}
            onChange={(patch) => setOptions({ ...options, ...patch })}
          />
        )}
      </div>
    </Modal>
  );
}
