import type { VideoOptions } from '@shared/export/options';
import { AI_VOICES, type SpeechSource, type Voice } from '@shared/speech';
import { Volume2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Spinner } from '@/components/ui/Spinner';
import { attempt } from '@/lib/actions';
import { decodeSpeech } from '../video/decodeSpeech';
import { Note, SelectField } from './rows';

const NARRATIONS = [
  ['title-description', 'Title and description'],
  ['title', 'Title only'],
] as const;

interface VoiceFieldsProps {
  source: SpeechSource;
  video: VideoOptions;
  onChange: (patch: Partial<VideoOptions>) => void;
}

export function VoiceFields({ source, video, onChange }: VoiceFieldsProps) {
  const [installed, setInstalled] = useState<readonly Voice[]>([]);
  const [busy, setBusy] = useState(false);

  useEffect(() => {
    if (source === 'windows') api.speech.voices().then(setInstalled, () => setInstalled([]));
  }, [source]);

  const voices = (source === 'ai' ? AI_VOICES : installed).map(
    ({ id, name, language }) => [id, language ? `${name} (${language})` : name] as const,
  );
  const hear = async () => {
    setBusy(true);
    await attempt(() => playSample(source, video.voice));
    setBusy(false);
  };

  return (
    <>
      <SelectField<string>
        label="Voice"
        value={video.voice}
        choices={[['', 'Default'], ...voices]}
        onChange={(voice) => onChange({ voice })}
      />
      <SelectField
        label="Reads"
        name="Narration"
        value={video.narration}
        choices={NARRATIONS}
        onChange={(narration) => onChange({ narration })}
      />
      <Button disabled={busy} onClick={hear}>
        {busy ? <Spinner /> : <Volume2 aria-hidden="true" />} Hear this voice
      </Button>
      {source === 'ai' && (
        <Note>
          AI voices need OpenAI or an OpenAI-compatible server in Settings → AI. Step text is sent to it.
        </Note>
      )}
    </>
  );
}

/** Resolves as soon as playback has started. */
async function playSample(source: SpeechSource, voice: string): Promise<void> {
  const wav = await api.speech.speak('This is how your guide will sound.', source, voice, 1);
  const audio = new AudioContext();
  try {
    const player = new AudioBufferSourceNode(audio, {
      buffer: await decodeSpeech(audio, wav),
    });
    player.connect(audio.destination);
    player.onended = () => void audio.close();
    player.start();
  } catch (error) {
    void audio.close();
    throw error;
  }
}
