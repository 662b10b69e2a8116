import type { VideoOptions } from '@shared/export/options';
import { MOVE_RANGE, motionOf, ZOOM_RANGE } from '@shared/export/video/motion';
import { CAMERA_STYLES, type CameraStyle, cameraStyle } from './cameraStyle';
import { Note, type OptionsProps, Section, SelectField, SliderField, Switch } from './rows';
import { VoiceFields } from './VoiceFields';

const RESOLUTIONS: [number, string][] = [
  [1080, '1080p (Full HD)'],
  [720, '720p (smaller file)'],
];

const STYLES: [CameraStyle, string][] = [
  ['still', 'Still — no camera movement'],
  ['gentle', 'Gentle — slow, subtle zoom'],
  ['focused', 'Focused — closer to the click'],
];

const VOICEOVERS = [
  ['none', 'None'],
  ['windows', 'Windows voice (offline)'],
  ['ai', 'AI voice (your provider)'],
] as const;

export function VideoSection({ o: { video }, set }: OptionsProps) {
  const change = (patch: Partial<VideoOptions>) => set({ video: { ...video, ...patch } });
  const { amount, move } = motionOf(video);
  const style = cameraStyle(video);
  return (
    <Section title="Video">
      <SelectField
        label="Resolution"
        value={video.height}
        choices={RESOLUTIONS}
        onChange={(height) => change({ height })}
      />
      <SliderField
        label="Seconds per step"
        min={2}
        max={10}
        step={0.5}
        value={video.secondsPerStep}
        readout={`${video.secondsPerStep}s`}
        onChange={(secondsPerStep) => change({ secondsPerStep })}
      />
      <SelectField<CameraStyle>
        label="Camera style"
        value={style}
        choices={style === 'custom' ? [...STYLES, ['custom', 'Custom', true]] : STYLES}
        onChange={(chosen) => change(CAMERA_STYLES[chosen])}
      />
      <Switch label="Zoom into each click" checked={video.zoom} onChange={(zoom) => change({ zoom })} />
      {video.zoom && (
        <>
          <SliderField
            label="Zoom amount"
            {...ZOOM_RANGE}
            step={0.1}
            value={amount}
            readout={`${amount.toFixed(1)}×`}
            onChange={(zoomAmount) => change({ zoomAmount })}
          />
          <SliderField
            label="Zoom takes"
            {...MOVE_RANGE}
            step={0.1}
            value={move}
            readout={`${move.toFixed(1)}s`}
            onChange={(zoomSeconds) => change({ zoomSeconds })}
          />
          <Note>
            If the video feels busy, zoom less or take longer. The camera eases in, rests on the click, and
            eases back out before the next step.
          </Note>
        </>
      )}
      <Switch label="Captions" checked={video.captions} onChange={(captions) => change({ captions })} />
      <SelectField
        label="Voiceover"
        value={video.voiceover}
        choices={VOICEOVERS}
        onChange={(voiceover) => change({ voiceover, voice: '' })}
      />
      {video.voiceover !== 'none' && (
        <VoiceFields key={video.voiceover} source={video.voiceover} video={video} onChange={change} />
      )}
    </Section>
  );
}
