import type { StampIcon } from '@shared/annotations';
import { STAMP_COLORS, STAMP_ICONS } from '@shared/annotations/colors';
import { StampGlyph } from '../../StampGlyph';
import { apply, applyFields, ofKind, type Shown } from '../apply';
import { Option, RadioGroup, Section, Segmented, Slider } from '../controls';
import { IconPicker } from '../IconPicker';

export function StampSection({ mark, defaults: { stamp } }: Shown<'stamp'>) {
  const { icon: shownIcon, glyph = '', plain = false, size } = mark ?? stamp;

  const pickBuiltIn = (icon: StampIcon) =>
    apply(
      (each) => {
        if (each.kind !== 'stamp') return each;
        const { glyph: _glyph, plain: _plain, ...rest } = each;
        return { ...rest, icon, color: STAMP_COLORS[icon] };
      },
      { stamp: { ...stamp, icon, glyph: '' } },
    );
  const pickGlyph = (glyph: string) =>
    apply(
      ofKind('stamp', (each) => ({
        glyph,
        color: each.glyph ? each.color : stamp.color,
        ...(stamp.plain && { plain: true }),
      })),
      { stamp: { ...stamp, glyph } },
    );
  const setPlain = (plain: boolean) =>
    apply(
      (each) => {
        if (each.kind !== 'stamp') return each;
        const { plain: _plain, ...rest } = each;
        return plain ? { ...rest, plain } : rest;
      },
      { stamp: { ...stamp, plain } },
    );

  return (
    <Section title="Icon">
      <RadioGroup label="Stamp icon" className="props-tiles props-stamps">
        {STAMP_ICONS.map((icon) => (
          <Option
            key={icon}
            label={icon}
            chosen={!glyph && icon === shownIcon}
            onClick={() => pickBuiltIn(icon)}
          >
            <svg viewBox="0 0 24 24" width={24} height={24} aria-hidden="true">
              <StampGlyph
                mark={{ kind: 'stamp', id: icon, x: 12, y: 12, size: 24, icon, color: STAMP_COLORS[icon] }}
              />
            </svg>
          </Option>
        ))}
      </RadioGroup>
      <span className="props-label">More icons</span>
      <IconPicker value={glyph} color={mark?.glyph ? mark.color : stamp.color} onPick={pickGlyph} />
      {glyph && (
        <Segmented
          label="Look"
          value={plain}
          options={[
            [false, 'In a circle'],
            [true, 'Icon only'],
          ]}
          onChange={setPlain}
        />
      )}
      <Slider
        label="Size"
        min={16}
        max={160}
        value={size}
        onChange={(size) => applyFields('stamp', { size })}
      />
    </Section>
  );
}
