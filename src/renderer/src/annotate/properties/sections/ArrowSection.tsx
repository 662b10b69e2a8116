import { useAnnotate } from '../../store';
import { apply, applyFields, ofKind, type Shown } from '../apply';
import { PercentSlider, Section, Segmented } from '../controls';

const bendText = (bend: number) => (bend === 0 ? 'Flat' : bend > 0 ? `${bend}% left` : `${-bend}% right`);

export function ArrowSection({ mark, defaults: { arrow } }: Shown<'arrow'>) {
  const drawsLines = useAnnotate(({ tool }) => tool === 'line');
  const { heads, variant, bend = 0.25, head = 'triangle' } = mark ?? arrow;
  return (
    <Section title="Arrow">
      <Segmented
        label="Heads"
        value={!mark && drawsLines ? 'none' : heads}
        options={[
          ['none', '—', 'No heads (line)'],
          ['end', '→', 'One head'],
          ['both', '↔', 'Both ends'],
        ]}
        onChange={(heads) => applyFields('arrow', { heads })}
      />
      <Segmented
        label="Style"
        value={variant}
        options={[
          ['classic', 'Straight'],
          ['curved', 'Curved'],
          ['tapered', 'Tapered'],
        ]}
        onChange={(variant) =>
          apply(
            ofKind('arrow', (each) =>
              variant === 'curved' ? { variant, bend: each.bend ?? arrow.bend } : { variant },
            ),
            { arrow: { ...arrow, variant } },
          )
        }
      />
      {variant === 'curved' && (
        <PercentSlider
          label="Bend"
          min={-60}
          max={60}
          value={bend}
          format={bendText}
          onChange={(bend) => applyFields('arrow', { bend })}
        />
      )}
      {variant !== 'tapered' && (
        <Segmented
          label="Head"
          value={head}
          options={[
            ['triangle', '▶', 'Filled'],
            ['open', '›', 'Open'],
            ['dot', '●', 'Dot'],
          ]}
          onChange={(head) => applyFields('arrow', { head })}
        />
      )}
    </Section>
  );
}
