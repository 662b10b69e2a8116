import type { GifOptions } from '@shared/export/options';
import { Note, type OptionsProps, Section, SelectField, SliderField, Switch } from './rows';
import { ClickMarkersSwitch } from './ScreenshotsSection';

const WIDTHS: [number, string][] = [
  [480, '480 px (chat)'],
  [640, '640 px'],
  [800, '800 px'],
  [1024, '1024 px (docs)'],
];

export function GifSection({ o, set }: OptionsProps) {
  const { gif } = o;
  const change = (patch: Partial<GifOptions>) => set({ gif: { ...gif, ...patch } });
  return (
    <Section title="GIF">
      <SelectField
        label="Width"
        name="GIF width"
        value={gif.width}
        choices={WIDTHS}
        onChange={(width) => change({ width })}
      />
      <SliderField
        label="Seconds per step"
        min={1}
        max={8}
        step={0.5}
        value={gif.secondsPerStep}
        readout={`${gif.secondsPerStep}s`}
        onChange={(secondsPerStep) => change({ secondsPerStep })}
      />
      <Switch label="Zoom into each click" checked={gif.zoom} onChange={(zoom) => change({ zoom })} />
      <Switch
        label="Step titles under the screenshot"
        checked={gif.captions}
        onChange={(captions) => change({ captions })}
      />
      <Switch label="Title card" checked={gif.titleCard} onChange={(titleCard) => change({ titleCard })} />
      <ClickMarkersSwitch o={o} set={set} />
      <Note>
        GIFs loop and play anywhere images do. Blurred and redacted areas are flattened into the pixels.
      </Note>
    </Section>
  );
}
