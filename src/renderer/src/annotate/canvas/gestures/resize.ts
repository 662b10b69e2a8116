import type { Annotation } from '@shared/annotations';
import { bounds, setBounds } from '@shared/annotations/geometry';
import { type Handle, resizeRect } from '@shared/annotations/handles';
import { annotate } from '../../store';
import type { Gesture } from './gesture';

export function resize(mark: Annotation, handle: Handle): Gesture {
  const { begin, previewMarks, end } = annotate();
  const isSquare = mark.kind === 'badge' || mark.kind === 'stamp';
  begin();
  return {
    move({ at, shift }) {
      // A callout's handles stand on its bubble, while its bounds take in the tail.
      const isBubble = mark.kind === 'callout';
      const box = resizeRect(isBubble ? mark : bounds(mark), handle, at, shift || isSquare, 4);
      previewMarks(isBubble ? { ...mark, ...box } : setBounds(mark, box));
    },
    release: end,
  };
}
