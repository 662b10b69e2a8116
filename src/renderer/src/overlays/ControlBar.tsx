import { type CaptureState, idleCaptureState } from '@shared/capture';
import { Camera, Check, Pause, Play, Square, Undo2 } from 'lucide-react';
import { type ComponentProps, useEffect, useState } from 'react';
import { CommitInput } from '@/components/CommitField';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { leavePage } from '@/lib/pageExit';
import { useApiEvent } from '@/lib/useApiEvent';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { send } from './send';
import './controlBar.css';

/** Rules the running capture from above the program that is captured. */
export function ControlBar() {
  const [state, setState] = useState(idleCaptureState);
  // Until it closes, the bar goes on showing how the capture ended.
  useApiEvent('capture-state', (next) => next.status !== 'idle' && setState(next));
  useWindowEvent('pagehide', leavePage);
  useEffect(() => {
    document.title = 'Dovra capture';
    send(api.capture.state().then(setState));
  }, []);
  const { count, lastStep, area, frameVisible } = state;
  const paused = state.status === 'paused';

  return (
    <div role="toolbar" aria-label="Capture controls" className="control-bar">
      <div className="control-bar-handle">
        <span className={`control-bar-light ${paused ? 'control-bar-light-paused' : ''}`} />
        <strong role="status">{paused ? 'Paused' : 'Capturing'}</strong>
        {/* biome-ignore lint/a11y/useSemanticElements: no form field */}
        <span role="group" aria-label="Steps captured" className="control-bar-count">
          {count} {count === 1 ? 'step' : 'steps'}
        </span>
      </div>
      <div className="control-bar-middle">
        <Latest {...state} />
      </div>
      <BarButton
        label={paused ? 'Resume' : 'Pause'}
        onClick={() => send(paused ? api.capture.resume() : api.capture.pause())}
      >
        {paused ? <Play /> : <Pause />}
      </BarButton>
      <BarButton label="Capture now" disabled={paused} onClick={() => send(api.capture.captureNow())}>
        <Camera />
      </BarButton>
      <BarButton label="Undo last step" disabled={!lastStep} onClick={() => send(api.capture.undoLast())}>
        <Undo2 />
      </BarButton>
      {area === 'region' && (
        <BarButton
          label={frameVisible ? 'Hide region outline' : 'Show region outline'}
          className={frameVisible ? '' : 'control-bar-off'}
          onClick={() => send(api.capture.setFrameVisible(!frameVisible))}
        >
          <Square />
        </BarButton>
      )}
      <Button variant="primary" className="control-bar-finish" onClick={() => send(api.capture.finish())}>
        <Check />
        Finish
      </Button>
    </div>
  );
}

function Latest({ error, lastStep }: CaptureState) {
  if (error) {
    return (
      <p role="alert" className="control-bar-error" title={error}>
        {error}
      </p>
    );
  }
  if (!lastStep) return <p className="control-bar-hint">Click anywhere to capture a step.</p>;
  return (
    <CommitInput
      key={lastStep.id}
      className="control-bar-title"
      aria-label="Latest step title"
      placeholder="Untitled step"
      value={lastStep.title}
      onCommit={(title) => api.steps.update(lastStep.id, { title })}
    />
  );
}

/** The bar is too low for the page's own tooltips. */
function BarButton({ className = '', ...rest }: ComponentProps<typeof IconButton>) {
  return <IconButton title={rest.label} className={`control-bar-button ${className}`} {...rest} />;
}
