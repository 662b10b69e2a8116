import type { Annotation, CalloutMark, TextMark } from '@shared/annotations';
import { hasText } from '@shared/annotations/drawShape';
import { bounds, bubbleBox, setBounds } from '@shared/annotations/geometry';
import { type Handle, resizeRect } from '@shared/annotations/handles';
import { textBoxHeight } from '@shared/annotations/text';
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
      const box = resizeRect(isBubble ? bubbleBox(mark) : bounds(mark), handle, at, shift || isSquare, 4);
      const resized = isBubble ? { ...mark, ...box } : setBounds(mark, box);
      previewMarks(hasText(resized) ? aroundText(resized, handle) : resized);
    },
    release: end,
  };
}

/** A box cannot be lower than its text. The edge that is not dragged stays. */
function aroundText(mark: TextMark | CalloutMark, handle: Handle): TextMark | CalloutMark {
  const height = textBoxHeight(mark);
  return { ...mark, height, y: handle.startsWith('n') ? mark.y + mark.height - height : mark.y };
}
