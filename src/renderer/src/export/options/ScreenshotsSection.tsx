import { Note, type OptionsProps, Section, SelectField, SliderField, Switch } from './rows';

const IMAGE_FORMATS = [
  ['png', 'PNG (sharp)'],
  ['jpeg', 'JPEG (smaller)'],
] as const;

const SIZES: [number, string][] = [
  [0, 'Original size'],
  [2400, 'Large (2400 px)'],
  [1600, 'Medium (1600 px)'],
  [1200, 'Small (1200 px)'],
  [800, 'Tiny (800 px)'],
];

export function ScreenshotsSection({ o, set }: OptionsProps) {
  const quality = Math.round(o.jpegQuality * 100);
  return (
    <Section title="Screenshots">
      <SelectField
        label="Format"
        name="Image format"
        value={o.imageFormat}
        choices={IMAGE_FORMATS}
        onChange={(imageFormat) => set({ imageFormat })}
      />
      {o.imageFormat === 'jpeg' && (
        <SliderField
          label="Quality"
          name="JPEG quality"
          min={50}
          max={100}
          step={5}
          value={quality}
          readout={String(quality)}
          onChange={(percent) => set({ jpegQuality: percent / 100 })}
        />
      )}
      <SelectField
        label="Size"
        name="Image size"
        value={o.imageMaxWidth}
        choices={SIZES}
        onChange={(imageMaxWidth) => set({ imageMaxWidth })}
      />
      {o.format !== 'demo' && <ClickMarkersSwitch o={o} set={set} />}
      <Note>Blurred and redacted areas are flattened into the image pixels.</Note>
    </Section>
  );
}

export function ClickMarkersSwitch({ o, set }: OptionsProps) {
  return (
    <Switch
      label="Click markers and cursor"
      checked={o.clickMarkers}
      onChange={(clickMarkers) => set({ clickMarkers })}
    />
  );
}
