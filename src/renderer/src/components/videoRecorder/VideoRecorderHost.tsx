import { lazy, Suspense, useEffect } from 'react';
import { create } from 'zustand';
import { attempt } from '@/lib/actions';

const VideoRecorder = lazy(async () => ({ default: (await import('./VideoRecorder')).VideoRecorder }));

const useVideoRecorder = create(() => ({ open: false }));

export const openVideoRecorder = () => useVideoRecorder.setState({ open: true });
const closeVideoRecorder = () => useVideoRecorder.setState({ open: false });

/** Shows the recorder while it is open, and opens it at the start when a recording was left unsaved. */
export function VideoRecorderHost() {
  const { open } = useVideoRecorder();
  useEffect(() => {
    attempt(async () => {
      if (await api.recording.recovery()) openVideoRecorder();
    });
  }, []);
  return <Suspense>{open && <VideoRecorder onClose={closeVideoRecorder} />}</Suspense>;
}
