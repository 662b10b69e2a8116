import { useEffect } from 'react';
import { attempt } from '@/lib/actions';
import { recordReportError } from '@/lib/reportErrors';
import { useApiEvent } from '@/lib/useApiEvent';
import { useEditor } from './store';

/** Keeps this guide open in the editor's store while the calling page is shown, and tells the core of it. */
export function useOpenGuide(id: string): void {
  useApiEvent('library-changed', () => background(useEditor.getState().reload()));

  useEffect(() => {
    const saveVersion = () => {
      if (useEditor.getState().guide) background(api.versions.autoSave(id));
    };
    void attempt(() => useEditor.getState().open(id)).then(saveVersion);
    background(api.capture.setActiveGuide(id));
    return () => {
      saveVersion();
      background(api.capture.setActiveGuide(null));
    };
  }, [id]);

  useEffect(() => () => useEditor.getState().close(), []);
}

/** The person did not ask for it, and is not told when it fails. */
function background(work: Promise<unknown>): void {
  work.catch((error) => recordReportError('Following the open guide', error));
}
