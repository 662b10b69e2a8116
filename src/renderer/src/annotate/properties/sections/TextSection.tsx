import { tint } from '@shared/annotations/colors';
import { Bold, Italic, TextAlignCenter, TextAlignEnd, TextAlignStart } from 'lucide-react';
import { apply, applyTextStyle, type Shown, withStyle } from '../apply';
import { Check, Row, Section, Segmented, Slider } from '../controls';
import { Swatches } from '../Swatches';

const SIDES = [
  ['left', TextAlignStart],
  ['center', TextAlignCenter],
  ['right', TextAlignEnd],
] as const;
const TEXT_COLORS = ['#111827', '#ffffff', '#ef4444', '#1f66dd'];
const BUBBLE_COLORS = ['#ffffff', '#fef9c3', '#dbeafe', '#111827', '#ef4444'];
const PLAIN_BACKGROUNDS = ['none', '#ffffff', '#111827'];

export function TextSection({
  isCallout,
  mark,
  defaults,
}: Shown<'text' | 'callout'> & { isCallout: boolean }) {
  const { fontSize, bold, italic, align, color, background, outline } = (mark ?? defaults).textStyle;
  const contrasting = color === '#ffffff' ? '#111827' : '#ffffff';
  return (
    <Section title="Text">
      <Slider
        label="Size"
        min={10}
        max={72}
        value={fontSize}
        onChange={(fontSize) => applyTextStyle({ fontSize })}
      />
      <Row label="Style">
        <Check label="Bold" icon={<Bold />} checked={bold} onChange={(bold) => applyTextStyle({ bold })} />
        <Check
          label="Italic"
          icon={<Italic />}
          checked={italic}
          onChange={(italic) => applyTextStyle({ italic })}
        />
        {SIDES.map(([side, Icon]) => (
          <Check
            key={side}
            label={`Align ${side}`}
            icon={<Icon />}
            checked={align === side}
            onChange={() => applyTextStyle({ align: side })}
          />
        ))}
      </Row>
      {isCallout ? (
        <>
          <Swatches
            label="Text color"
            colors={TEXT_COLORS}
            value={color}
            onChange={(color) => applyTextStyle({ color })}
          />
          <Swatches
            label="Bubble"
            colors={BUBBLE_COLORS}
            value={(mark?.kind === 'callout' ? mark.style : defaults.callout).fill}
            onChange={(fill) => apply((each) => withStyle(each, { fill }), { callout: { fill } })}
          />
        </>
      ) : (
        <>
          <Segmented
            label="Background"
            value={PLAIN_BACKGROUNDS.includes(background) ? background : 'tint'}
            options={[
              ['none', 'None'],
              ['#ffffff', 'Light'],
              ['#111827', 'Dark'],
              ['tint', 'Tint'],
            ]}
            onChange={(choice) =>
              applyTextStyle({ background: choice === 'tint' ? tint(color, 0.2) : choice })
            }
          />
          <Check
            label="Outline letters"
            checked={outline !== 'none'}
            onChange={(on) => applyTextStyle({ outline: on ? contrasting : 'none' })}
          />
        </>
      )}
    </Section>
  );
}
