import { useEffect } from 'react';
import { create } from 'zustand';
import { openDocumentImport } from '@/import/DocumentImportHost';
import { attempt } from '@/lib/actions';
import { lazyNamed } from '@/lib/lazyNamed';

const VideoRecorder = lazyNamed(() => import('./VideoRecorder'), 'VideoRecorder');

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
  return open && <VideoRecorder onClose={closeVideoRecorder} onMakeGuide={openDocumentImport} />;
}
