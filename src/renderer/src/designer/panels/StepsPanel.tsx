import { Check, Color, Group, Num, optionsOf, Row, Segmented, Select, Slider } from '../controls';
import type { BodyProps } from './TypePanel';

const LAYOUTS = optionsOf({ below: 'Picture below', right: 'Picture right', left: 'Picture left' });
const FLOWS = optionsOf({
  'keep-together': 'Keep each step together',
  'one-per-page': 'One step per page',
  flow: 'Continuous',
});
const BADGES = optionsOf({ circle: '● 1', square: '■ 1', text: '1.', none: 'None' });
const CALLOUTS = optionsOf({ tinted: 'Tinted', outlined: 'Outlined', bar: 'Side bar' });

export function StepsPanel({ body, set }: BodyProps) {
  const { screenshot } = body;
  const setShot = (patch: Partial<typeof screenshot>) => set({ screenshot: { ...screenshot, ...patch } });
  return (
    <>
      <Group title="Layout">
        <Segmented
          label="Step layout"
          value={body.layout}
          options={LAYOUTS}
          onChange={(layout) => set({ layout })}
        />
        <Row label="Pages">
          <Select label="Step flow" value={body.flow} options={FLOWS} onChange={(flow) => set({ flow })} />
        </Row>
        <Row label="Space between steps">
          <Num
            label="Step spacing"
            value={body.spacing}
            min={0}
            max={40}
            unit="mm"
            onChange={(spacing) => set({ spacing })}
          />
        </Row>
        <Check
          label="Divider between steps"
          checked={body.dividers}
          onChange={(dividers) => set({ dividers })}
        />
        <Check
          label="Completion checkboxes"
          checked={body.checkboxes}
          onChange={(checkboxes) => set({ checkboxes })}
        />
      </Group>
      <Group title="Step numbers">
        <Segmented
          label="Step number style"
          value={body.badge}
          options={BADGES}
          onChange={(badge) => set({ badge })}
        />
      </Group>
      <Group title="Screenshots">
        <Row label="Width">
          <Slider
            label="Screenshot width"
            value={screenshot.width}
            min={20}
            max={100}
            step={5}
            onChange={(width) => setShot({ width })}
          />
          <span className="panel-readout">{screenshot.width}%</span>
        </Row>
        <Check label="Frame" checked={screenshot.border} onChange={(border) => setShot({ border })} />
        {screenshot.border && (
          <Row label="Frame color">
            <Color
              label="Frame color"
              value={screenshot.borderColor}
              onChange={(borderColor) => setShot({ borderColor })}
            />
          </Row>
        )}
        <Row label="Rounded corners" hint="PDF only">
          <Num
            label="Screenshot radius"
            value={screenshot.radius}
            min={0}
            max={10}
            step={0.5}
            unit="mm"
            onChange={(radius) => setShot({ radius })}
          />
        </Row>
        <Check label="Shadow (PDF)" checked={screenshot.shadow} onChange={(shadow) => setShot({ shadow })} />
      </Group>
      <Group title="Callouts">
        <Segmented
          label="Callout style"
          value={body.callouts}
          options={CALLOUTS}
          onChange={(callouts) => set({ callouts })}
        />
      </Group>
    </>
  );
}
