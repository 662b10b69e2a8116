import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { Modal } from '@/components/ui/Modal';
import type { DocumentSource } from '@/import/documentSource';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { RecorderFooter } from './RecorderFooter';
import { RecordingStatus, RecoveryNotice, VideoPreview } from './RecorderViews';
import { RecorderSession } from './recorderSession';
import { SourceChooser } from './SourceChooser';
import './videoRecorder.css';

const CLOCK_MS = 250;

interface VideoRecorderProps {
  onClose: () => void;
  /** Takes the recording on to become a guide. */
  onMakeGuide: (video: DocumentSource) => void;
}

export function VideoRecorder({ onClose, onMakeGuide }: VideoRecorderProps) {
  const [session] = useState(() => new RecorderSession(onClose));
  const state = useStore(session.store);
  const { phase, error, recovery, preview } = state;
  const idle = phase === 'choose' || phase === 'recovery';

  useEffect(() => {
    session.open();
    return () => void session.dispose();
  }, [session]);

  useEffect(() => {
    if (phase !== 'recording') return;
    const timer = setInterval(() => session.showTime(), CLOCK_MS);
    return () => clearInterval(timer);
  }, [phase, session]);

  useWindowEvent('beforeunload', (event) => {
    if (!idle) event.preventDefault();
  });

  return (
    <Modal
      title="Record a video"
      width={760}
      onClose={() => session.close()}
      footer={<RecorderFooter state={state} session={session} onMakeGuide={onMakeGuide} />}
    >
      <div className="recorder">
        {error && (
          <p role="alert" className="recorder-error">
            {error}
          </p>
        )}
        {phase === 'recovery' && recovery && <RecoveryNotice recovery={recovery} />}
        {phase === 'choose' && <SourceChooser state={state} session={session} />}
        {!idle && phase !== 'preview' && <RecordingStatus state={state} />}
        {phase === 'preview' && preview && <VideoPreview preview={preview} state={state} session={session} />}
      </div>
    </Modal>
  );
}
