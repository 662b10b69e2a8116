import type { AnnotationKind, ShapeStyle } from '@shared/annotations';
import { isTinted, tint } from '@shared/annotations/colors';
import { QUICK_STYLES, type QuickStyle } from '@shared/annotations/drawingDefaults';
import { toast } from '@/components/dialogs';
import { annotate } from '../../store';
import { apply, applyStyle, ofKind, type Shown } from '../apply';
import { Check, LinkButton, PercentSlider, Section, Segmented, Slider } from '../controls';

const STROKED: readonly AnnotationKind[] = ['rect', 'ellipse', 'arrow', 'pen', 'callout'];
const MAX_OWN_STYLES = 16;
const SAMPLE_DASHES = { solid: undefined, dashed: '3 2', dotted: '0.1 3' };

const patternOf = (style: ShapeStyle) => style.line ?? (style.dashed ? 'dashed' : 'solid');

export function LineSections({ kind, mark, defaults }: Shown & { kind: AnnotationKind }) {
  if (!STROKED.includes(kind)) return null;
  const style = mark && 'style' in mark ? mark.style : defaults.style;
  const fills = { none: 'none', tint: tint(style.stroke), solid: style.stroke };
  return (
    <>
      <Section title="Line">
        <Slider
          label="Thickness"
          min={1}
          max={24}
          value={style.strokeWidth}
          onChange={(strokeWidth) => applyStyle({ strokeWidth })}
        />
        {(kind === 'rect' || kind === 'ellipse') && (
          <Segmented
            label="Fill"
            value={style.fill === 'none' ? 'none' : isTinted(style) ? 'tint' : 'solid'}
            options={[
              ['none', 'None'],
              ['tint', 'Tint'],
              ['solid', 'Solid'],
            ]}
            onChange={(fill) => applyStyle({ fill: fills[fill] })}
          />
        )}
        {kind === 'rect' && (
          <Slider
            label="Corners"
            min={0}
            max={40}
            value={(mark?.kind === 'rect' ? mark : defaults).radius}
            onChange={(radius) => apply(ofKind('rect', { radius }), { radius })}
          />
        )}
        <PercentSlider
          label="Opacity"
          min={10}
          max={100}
          value={style.opacity}
          onChange={(opacity) => applyStyle({ opacity })}
        />
        <Segmented
          label="Pattern"
          value={patternOf(style)}
          options={[
            ['solid', 'Solid'],
            ['dashed', 'Dashed'],
            ['dotted', 'Dotted'],
          ]}
          onChange={(line) => applyStyle({ line, dashed: line === 'dashed' })}
        />
        <Check label="Shadow" checked={style.shadow} onChange={(shadow) => applyStyle({ shadow })} />
      </Section>
      <QuickStyles current={{ ...style, line: patternOf(style) }} own={defaults.quickStyles} />
    </>
  );
}

function QuickStyles({ current, own }: { current: ShapeStyle; own: QuickStyle[] }) {
  function save(): void {
    const name = `My style ${own.length + 1}`;
    annotate().setDefaults({ quickStyles: [...own, { name, style: current }].slice(-MAX_OWN_STYLES) });
    toast(`Saved “${name}”`);
  }
  return (
    <Section title="Quick styles">
      <ul aria-label="Quick styles" className="props-tiles props-quick-styles">
        {[...QUICK_STYLES, ...own].map(({ name, style }, place) => (
          // Names repeat.
          <li key={place}>
            <button
              type="button"
              aria-label={`Quick style ${name}`}
              data-tooltip={name}
              onClick={() => applyStyle(style)}
            >
              <svg viewBox="0 0 24 24" width={22} height={22} aria-hidden="true">
                <rect
                  x={3}
                  y={5}
                  width={18}
                  height={14}
                  rx={3}
                  fill={style.fill}
                  stroke={style.stroke}
                  strokeWidth={Math.min(3.5, Math.max(1.5, style.strokeWidth / 2))}
                  strokeDasharray={SAMPLE_DASHES[patternOf(style)]}
                  strokeLinecap="round"
                />
              </svg>
            </button>
          </li>
        ))}
      </ul>
      <LinkButton onClick={save}>Save this look as a quick style</LinkButton>
    </Section>
  );
}
