import { renumberBadges } from '@shared/annotations/badges';
import { inputClass } from '@/components/ui/inputClass';
import { annotate } from '../../store';
import { applyFields, ofKind, type Shown } from '../apply';
import { LinkButton, Row, Section, Segmented, Slider } from '../controls';

export function BadgeSection({ mark, defaults, alone }: Shown<'badge'> & { alone: boolean }) {
  const { size, shape } = mark ?? defaults.badge;
  const setValue = (entered: number) =>
    annotate().updateSelected(ofKind('badge', { value: Math.min(999, Math.max(0, entered || 0)) }));
  return (
    <Section title="Number">
      <Slider
        label="Size"
        min={16}
        max={96}
        value={size}
        onChange={(size) => applyFields('badge', { size })}
      />
      <Segmented
        label="Shape"
        value={shape}
        options={[
          ['circle', 'Circle'],
          ['square', 'Square'],
        ]}
        onChange={(shape) => applyFields('badge', { shape })}
      />
      {mark && alone && (
        <Row label="Value">
          <input
            type="number"
            className={inputClass}
            aria-label="Number value"
            min={0}
            max={999}
            value={String(mark.value)}
            onChange={(event) => setValue(event.target.valueAsNumber)}
          />
        </Row>
      )}
      <LinkButton onClick={() => annotate().change(renumberBadges(annotate().annotations))}>
        Renumber all in reading order
      </LinkButton>
    </Section>
  );
}
