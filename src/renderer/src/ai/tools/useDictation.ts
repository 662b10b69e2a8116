import type { Editor } from '@tiptap/core';
import { useState } from 'react';
import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { useAbort } from '../useAbort';
import { dispatchAlone } from './answerInText';
import { checkReady } from './checkReady';

const WEBM = 'audio/webm';
const OPUS = 'audio/webm;codecs=opus';

/** Records until the signal fires or the microphone goes away, and releases the microphone. */
async function record(stream: MediaStream, stop: AbortSignal): Promise<Blob> {
  try {
    const pieces: Blob[] = [];
    if (stop.aborted) return new Blob();
    const recorder = new MediaRecorder(stream, {
      mimeType: MediaRecorder.isTypeSupported(OPUS) ? OPUS : WEBM,
    });
    recorder.ondataavailable = ({ data }) => pieces.push(data);
    stop.addEventListener('abort', () => recorder.stop());
    await new Promise((resolve) => {
      recorder.onstop = resolve;
      recorder.start();
    });
    return new Blob(pieces, { type: WEBM });
  } finally {
    for (const track of stream.getTracks()) track.stop();
  }
}

/** Writes what was said at the cursor, parted from the word before. */
async function insertSpoken(editor: Editor, audio: Blob): Promise<void> {
  const text = await api.ai.transcribe(new Uint8Array(await audio.arrayBuffer()), WEBM);
  if (!text) return toast("Didn't catch anything. Try again a little closer to the microphone.");
  if (editor.isDestroyed) throw new Error('The text was closed before your words could be written there.');
  const { tr, selection } = editor.state;
  const gap = /[\p{L}\p{N}.,:;!?]$/u.test(selection.$from.nodeBefore?.text ?? '') ? ' ' : '';
  dispatchAlone(editor, tr.insertText(`${gap}${text} `));
}

export function useDictation(editor: Editor) {
  const [phase, setPhase] = useState<'idle' | 'opening' | 'recording' | 'transcribing'>('idle');
  const run = useAbort();

  async function dictate(stop: AbortSignal): Promise<void> {
    if (!(await checkReady('dictation'))) return;
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true }).catch(() => {
      throw new Error("Couldn't use the microphone. Check Windows privacy settings for microphone access.");
    });
    setPhase('recording');
    const audio = await record(stream, stop);
    if (audio.size === 0) return;
    setPhase('transcribing');
    await insertSpoken(editor, audio);
  }

  async function toggle(): Promise<void> {
    if (phase === 'recording') {
      // The button is about to be disabled. By the end, the person may be writing elsewhere.
      editor.view.focus();
      run.stop();
    }
    if (phase !== 'idle') return;
    setPhase('opening');
    await attempt(() => dictate(run.start()));
    setPhase('idle');
  }

  return { recording: phase === 'recording', transcribing: phase === 'transcribing', toggle };
}
