import { HIGHLIGHT_COLORS } from '@shared/annotations/colors';
import { annotate } from '../../store';
import { apply, ofKind, type Shown } from '../apply';
import { Note, PercentSlider, Section, Segmented, Slider } from '../controls';
import { Swatches } from '../Swatches';

export function BlurSection({ mark, defaults }: Shown<'blur'>) {
  return (
    <Section title="Hide">
      <Segmented
        label="Effect"
        value={mark ? (mark.mode ?? 'blur') : defaults.blurMode}
        options={[
          ['blur', 'Blur'],
          ['pixelate', 'Pixelate'],
          ['solid', 'Solid'],
        ]}
        onChange={(mode) => apply(ofKind('blur', { mode }), { blurMode: mode })}
      />
      <Note>The original screenshot is kept; exports hide these areas in the pixels.</Note>
    </Section>
  );
}

export function HighlightSection({ mark, defaults }: Shown<'highlight'>) {
  return (
    <Section>
      <Swatches
        label="Highlighter"
        colors={HIGHLIGHT_COLORS}
        value={mark?.color ?? defaults.highlight}
        onChange={(color) => apply(ofKind('highlight', { color }), { highlight: color })}
      />
    </Section>
  );
}

export function SpotlightSection({ mark, defaults }: Shown<'spotlight'>) {
  return (
    <Section title="Spotlight">
      <PercentSlider
        label="Dim"
        min={15}
        max={90}
        value={mark?.dim ?? defaults.spotlightDim}
        onChange={(dim) => apply(ofKind('spotlight', { dim }), { spotlightDim: dim })}
      />
      {mark && (
        <Slider
          label="Corners"
          min={0}
          max={80}
          value={mark.radius}
          onChange={(radius) => annotate().updateSelected(ofKind('spotlight', { radius }))}
        />
      )}
    </Section>
  );
}

export function MagnifierSection({ mark, defaults }: Shown<'magnify'>) {
  const choose = (zoom: number) =>
    apply(
      ofKind('magnify', ({ source }) => ({ width: source.width * zoom, height: source.height * zoom })),
      { magnifyZoom: zoom },
    );
  return (
    <Section title="Magnifier">
      <Segmented
        label="Zoom"
        value={
          mark ? Math.round((2 * mark.width) / Math.max(1, mark.source.width)) / 2 : defaults.magnifyZoom
        }
        options={[1.5, 2, 3, 4].map((zoom) => [zoom, `${zoom}×`] as const)}
        onChange={choose}
      />
      <Note>Drag the dashed box to choose what is enlarged.</Note>
    </Section>
  );
}
