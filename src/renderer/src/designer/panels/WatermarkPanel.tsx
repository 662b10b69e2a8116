import { Color, Group, Note, Num, optionsOf, Row, Select, Slider, TextBox } from '../controls';
import type { PageProps } from './PagePanel';

const PLACEMENTS = optionsOf({ over: 'Over content', behind: 'Behind content' });

export function WatermarkPanel({ page: { watermark }, set }: PageProps) {
  const change = (patch: Partial<typeof watermark>) => set({ watermark: { ...watermark, ...patch } });
  return (
    <Group title="Watermark">
      <Row label="Text">
        <TextBox
          label="Watermark text"
          placeholder="e.g. DRAFT"
          value={watermark.text}
          onChange={(text) => change({ text })}
        />
      </Row>
      {watermark.text.trim() && (
        <>
          <Row label="Placement">
            <Select
              label="Watermark placement"
              value={watermark.placement ?? 'over'}
              options={PLACEMENTS}
              onChange={(placement) => change({ placement })}
            />
          </Row>
          <Note>
            Over content covers screenshots as well as text. Behind content can be hidden by pictures. Keep
            the opacity low so instructions stay readable.
          </Note>
          <Row label="Color">
            <Color label="Watermark color" value={watermark.color} onChange={(color) => change({ color })} />
          </Row>
          <Row label="Size">
            <Num
              label="Watermark size"
              value={watermark.size}
              min={12}
              max={200}
              unit="pt"
              onChange={(size) => change({ size })}
            />
          </Row>
          <Row label="Strength">
            <Slider
              label="Watermark strength"
              value={Math.round(watermark.opacity * 100)}
              min={2}
              max={60}
              onChange={(percent) => change({ opacity: percent / 100 })}
            />
          </Row>
          <Row label="Angle">
            <Num
              label="Watermark angle"
              value={watermark.angle}
              min={-90}
              max={90}
              unit="°"
              onChange={(angle) => change({ angle })}
            />
          </Row>
        </>
      )}
    </Group>
  );
}
