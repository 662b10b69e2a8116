import type { Annotation, AnnotationKind } from '@shared/annotations';
import { useAnnotate } from '../../store';
import type { Shown } from '../apply';
import { ArrowSection } from './ArrowSection';
import { BlurSection, HighlightSection, MagnifierSection, SpotlightSection } from './areaSections';
import { BadgeSection } from './BadgeSection';
import { ColorSection } from './ColorSection';
import { KeysSection } from './KeysSection';
import { LineSections } from './LineSections';
import { StampSection } from './StampSection';
import { TextSection } from './TextSection';

/** The controls of one kind of mark: that of the first selected one, or the one that the tool draws. */
export function StyleSections({ kind, selection }: { kind: AnnotationKind; selection: Annotation[] }) {
  const defaults = useAnnotate((state) => state.defaults);
  const shown = <Kind extends AnnotationKind>(_kind: Kind) =>
    ({ mark: selection[0], defaults }) as Shown<Kind>;
  return (
    <>
      <ColorSection kind={kind} {...shown(kind)} />
      <LineSections kind={kind} {...shown(kind)} />
      {kind === 'arrow' && <ArrowSection {...shown(kind)} />}
      {(kind === 'text' || kind === 'callout') && (
        <TextSection isCallout={kind === 'callout'} {...shown(kind)} />
      )}
      {kind === 'badge' && <BadgeSection alone={selection.length === 1} {...shown(kind)} />}
      {kind === 'stamp' && <StampSection {...shown(kind)} />}
      {kind === 'keys' && <KeysSection {...shown(kind)} />}
      {kind === 'blur' && <BlurSection {...shown(kind)} />}
      {kind === 'highlight' && <HighlightSection {...shown(kind)} />}
      {kind === 'spotlight' && <SpotlightSection {...shown(kind)} />}
      {kind === 'magnify' && <MagnifierSection {...shown(kind)} />}
    </>
  );
}
