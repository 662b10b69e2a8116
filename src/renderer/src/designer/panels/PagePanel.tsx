import type { PaperSize, TemplatePage } from '@shared/export/template';
import { PAPER_MM } from '@shared/export/template/parts';
import { Color, Group, Note, Num, optionsOf, Row, Segmented, Select } from '../controls';

const SIZES = (Object.keys(PAPER_MM) as PaperSize[]).map((size) => ({ value: size, label: size }));
const ORIENTATIONS = optionsOf({ portrait: 'Portrait', landscape: 'Landscape' });
const SIDES = optionsOf({ top: 'Top', bottom: 'Bottom', left: 'Left', right: 'Right' });
const BORDERS = optionsOf({
  none: 'None',
  solid: 'Solid',
  double: 'Double',
  dashed: 'Dashed',
  dotted: 'Dotted',
});

export interface PageProps {
  page: TemplatePage;
  set: (patch: Partial<TemplatePage>) => void;
}

export function PagePanel({ page, set }: PageProps) {
  const { margins, border } = page;
  const setBorder = (patch: Partial<typeof border>) => set({ border: { ...border, ...patch } });
  return (
    <>
      <Group title="Paper">
        <Row label="Size">
          <Select label="Paper size" value={page.size} options={SIZES} onChange={(size) => set({ size })} />
        </Row>
        <Segmented
          label="Orientation"
          value={page.orientation}
          options={ORIENTATIONS}
          onChange={(orientation) => set({ orientation })}
        />
        <Row label="Page color">
          <Color
            label="Page color"
            value={page.background}
            allowNone
            onChange={(background) => set({ background })}
          />
        </Row>
      </Group>
      <Group title="Margins">
        <div className="panel-columns">
          {SIDES.map(({ value: side, label }) => (
            <Row key={side} label={label}>
              <Num
                label={`${side} margin`}
                value={margins[side]}
                min={0}
                max={60}
                step={0.5}
                unit="mm"
                onChange={(margin) => set({ margins: { ...margins, [side]: margin } })}
              />
            </Row>
          ))}
        </div>
        <Note>Top and bottom grow on their own when the header or footer needs more room.</Note>
      </Group>
      <Group title="Page border">
        <Row label="Style">
          <Select
            label="Border style"
            value={border.style}
            options={BORDERS}
            onChange={(style) => setBorder({ style })}
          />
        </Row>
        {border.style !== 'none' && (
          <>
            <Row label="Color">
              <Color label="Border color" value={border.color} onChange={(color) => setBorder({ color })} />
            </Row>
            <Row label="Width">
              <Num
                label="Border width"
                value={border.width}
                min={0.25}
                max={12}
                step={0.25}
                unit="pt"
                onChange={(width) => setBorder({ width })}
              />
            </Row>
            <Row label="Distance from edge">
              <Num
                label="Border distance"
                value={border.inset}
                min={0}
                max={30}
                step={0.5}
                unit="mm"
                onChange={(inset) => setBorder({ inset })}
              />
            </Row>
            <Row label="Rounded corners" hint="PDF only">
              <Num
                label="Border radius"
                value={border.radius}
                min={0}
                max={30}
                step={0.5}
                unit="mm"
                onChange={(radius) => setBorder({ radius })}
              />
            </Row>
          </>
        )}
      </Group>
    </>
  );
}
