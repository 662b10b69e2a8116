import type { AnnotationKind } from '@shared/annotations';
import { COLORS, colorOf, withColor, withStroke } from '@shared/annotations/colors';
import { apply, type Shown } from '../apply';
import { Section } from '../controls';
import { Swatches } from '../Swatches';

const WITHOUT: readonly AnnotationKind[] = ['blur', 'spotlight', 'highlight', 'image', 'cursor', 'keys'];

export function ColorSection({ kind, mark, defaults }: Shown & { kind: AnnotationKind }) {
  const { style, textStyle, badge, stamp } = defaults;
  const isBuiltInStamp = kind === 'stamp' && !(mark?.kind === 'stamp' ? mark : stamp).glyph;
  if (WITHOUT.includes(kind) || isBuiltInStamp) return null;
  const own: Partial<Record<AnnotationKind, string>> = {
    text: textStyle.color,
    badge: badge.color,
    stamp: stamp.color,
  };
  const choose = (color: string) =>
    apply((each) => withColor(each, color), {
      style: withStroke(style, color),
      textStyle: { ...textStyle, color },
      badge: { ...badge, color },
      stamp: { ...stamp, color },
    });
  return (
    <Section>
      <Swatches
        label="Color"
        colors={COLORS}
        value={(mark ? colorOf(mark) : own[kind]) ?? style.stroke}
        eyedropper
        onChange={choose}
      />
    </Section>
  );
}
