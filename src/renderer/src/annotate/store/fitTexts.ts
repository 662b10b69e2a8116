import type { Annotation } from '@shared/annotations';
import { isWhole } from '@shared/annotations/parts';
import { textBoxHeight } from '@shared/annotations/text';

/** Makes texts as high as their lines, whatever changed them: frame, handles and clicks go by the stored height. */
export function fitTexts(marks: Annotation[]): Annotation[] {
  const fitted = marks.map((mark) => {
    if (mark.kind !== 'text' || !isWhole(mark)) return mark;
    const height = textBoxHeight(mark);
    return height === mark.height ? mark : { ...mark, height };
  });
  // An unchanged list stays the same one, which tells that there is nothing to record.
  return fitted.some((mark, at) => mark !== marks[at]) ? fitted : marks;
}
