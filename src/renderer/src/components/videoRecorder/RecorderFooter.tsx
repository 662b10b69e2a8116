import { BetaBadge } from '@/components/ui/BetaBadge';
import { Button } from '@/components/ui/Button';
import type { DocumentSource } from '@/import/documentSource';
import type { RecorderProps } from './recorderSession';

interface RecorderFooterProps extends RecorderProps {
  onMakeGuide: (video: DocumentSource) => void;
}

export function RecorderFooter({ state, session, onMakeGuide }: RecorderFooterProps) {
  const { phase, loading, saving } = state;
  const busy = saving || state.making;
  switch (phase) {
    case 'recovery':
      return (
        <>
          <Button disabled={loading} onClick={() => session.close()}>
            Later
          </Button>
          <Button disabled={loading} onClick={() => session.discardRecovered()}>
            Discard draft
          </Button>
          <Button variant="primary" disabled={loading} onClick={() => session.recover()}>
            Recover video
          </Button>
        </>
      );
    case 'choose':
      return (
        <Button variant="primary" disabled={!state.selected || loading} onClick={() => session.start()}>
          Start recording
        </Button>
      );
    case 'starting':
      return <p className="recorder-wait">Starting in {state.countdown}…</p>;
    case 'recording':
    case 'paused':
      return (
        <>
          <Button onClick={() => session.togglePause()}>{phase === 'paused' ? 'Resume' : 'Pause'}</Button>
          <Button variant="danger" onClick={() => session.stop()}>
            Stop and preview
          </Button>
        </>
      );
    case 'stopping':
      return <p className="recorder-wait">Preparing your preview…</p>;
    case 'preview':
      return (
        <>
          <Button disabled={busy} onClick={() => session.close()}>
            Discard
          </Button>
          <Button disabled={busy} onClick={() => session.makeGuide(onMakeGuide)}>
            Make a guide… <BetaBadge />
          </Button>
          <Button variant="primary" disabled={busy} onClick={() => session.save()}>
            {saving ? 'Saving…' : 'Save video…'}
          </Button>
        </>
      );
  }
}
