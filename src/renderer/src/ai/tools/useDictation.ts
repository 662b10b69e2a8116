import type { Editor } from '@tiptap/core';
import { useState } from 'react';
import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { useAbort } from '../useAbort';
import { answerInText } from './answerInText';
import { checkReady } from './checkReady';
import { insertSpoken } from './insertSpoken';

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

async function transcribe(audio: Blob): Promise<string> {
  return api.ai.transcribe(new Uint8Array(await audio.arrayBuffer()), WEBM);
}

const writeSpoken = (editor: Editor, audio: Blob) =>
  answerInText(editor, editor.state.selection, transcribe(audio), (tr, place, text) => {
    if (text) insertSpoken(tr, place, text);
    else toast("Didn't catch anything. Try again a little closer to the microphone.");
  });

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
    await writeSpoken(editor, audio);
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
