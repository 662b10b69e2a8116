import { LONGEST_VIDEO_NAME, type RecordingPreview, type RecordingRecovery } from '@shared/recording';
import { useEffect, useRef } from 'react';
import { TextField } from '@/components/ui/TextField';
import { clock, fileFacts } from './facts';
import type { RecorderProps, RecorderState } from './recorderSession';

export function RecoveryNotice({ recovery }: { recovery: RecordingRecovery }) {
  return (
    <>
      <h3>You have an unsaved recording</h3>
      <p>
        Dovra kept the video recorded before the interruption. Recover it to preview and save what is
        available.
      </p>
      <p className="recorder-facts">
        {new Date(recovery.createdAt).toLocaleString()} · {fileFacts(recovery)}
      </p>
      <p className="recorder-note">
        You can recover drafts for 7 days. The final seconds may be missing after a crash.
      </p>
    </>
  );
}

const STATUS: Partial<Record<RecorderState['phase'], string>> = {
  recording: 'Recording video',
  paused: 'Recording paused',
  stopping: 'Finishing recording…',
};

export function RecordingStatus({ state }: { state: RecorderState }) {
  const { phase, countdown, seconds, sources, selected } = state;
  return (
    <div className="recorder-live">
      <p role="status" className="recorder-status" data-phase={phase}>
        {STATUS[phase] ?? `Recording starts in ${countdown}`}
      </p>
      <p role="timer" className="recorder-clock">
        {clock(seconds)}
      </p>
      <p>{sources.find(({ id }) => id === selected)?.name}</p>
      <p className="recorder-note">You can minimize Dovra and return from the taskbar to pause or stop.</p>
    </div>
  );
}

export function VideoPreview({ preview, state, session }: RecorderProps & { preview: RecordingPreview }) {
  const player = useRef<HTMLVideoElement>(null);
  const busy = state.saving || state.making;
  useEffect(() => {
    if (busy) player.current?.pause();
  }, [busy]);

  return (
    <>
      {preview.recovered && (
        <p className="recorder-recovered">
          Recovered recording. The final seconds may be missing. Save the video to keep it.
        </p>
      )}
      {/* biome-ignore lint/a11y/useMediaCaption: the person's own recording has no captions */}
      <video
        ref={player}
        aria-label="Screen recording preview"
        className="recorder-player"
        src={preview.url}
        controls
        controlsList="nodownload"
        onDurationChange={({ currentTarget: { duration } }) => {
          if (preview.recovered && Number.isFinite(duration)) session.set({ seconds: duration });
        }}
      />
      <p className="recorder-facts">
        {clock(state.seconds)} · {fileFacts(preview)} · Not saved yet
      </p>
      <TextField
        label="Video name"
        value={state.name}
        maxLength={LONGEST_VIDEO_NAME}
        onChange={(event) => session.set({ name: event.target.value })}
      />
    </>
  );
}
