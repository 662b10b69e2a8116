import { manualBlur } from '@shared/annotations/drawShape';
import { hiddenAreas } from '@shared/annotations/hiddenAreas';
import { cutText } from '@shared/json';
import { rectFromPoints } from '@shared/rects';
import { readableText } from '@shared/sensitive/readableText';
import { coverBoxes, type PickedWord, pickedText, wordAt, wordsIn } from '@shared/words';
import { toast } from '@/components/dialogs';
import { plural } from '@/lib/format';
import { addMarks } from '../../actions/marks';
import { annotate } from '../../store';
import type { Gesture, Pointer, Stage } from './gesture';

/** Picks recognised words, to copy or to hide them. */
export function words(stage: Stage, press: Pointer): Gesture {
  const copies = annotate().tool === 'grab';
  return {
    move: ({ at }) => stage.show({ wordArea: rectFromPoints(press.at, at) }),
    release({ at }) {
      const { ocr, annotations, crop } = annotate();
      if (!ocr?.lines) return void explainMissingWords();
      const lines = copies ? readableText(ocr.lines, hiddenAreas({ annotations, crop })) : ocr.lines;
      const area = rectFromPoints(press.at, at);
      const isClick = area.width < 3 && area.height < 3;
      const picked = isClick
        ? [wordAt(lines, at)].filter((word) => word !== undefined)
        : wordsIn(lines, area);
      if (picked.length > 0) (copies ? copy : hide)(picked);
    },
  };
}

/** A recognition that failed is tried again, and tells its own error. */
async function explainMissingWords(): Promise<void> {
  const { ocrLoading, loadOcr } = annotate();
  if (ocrLoading) toast('Still recognizing text…');
  else if ((await loadOcr())?.length === 0) toast('No text found in this screenshot');
}

function copy(picked: PickedWord[]): void {
  const text = pickedText(picked);
  navigator.clipboard.writeText(text).then(
    () => toast(`Copied “${cutText(text, 40)}${text.length > 40 ? '…' : ''}”`),
    () => toast("Couldn't copy to the clipboard", 'error'),
  );
}

function hide(picked: PickedWord[]): void {
  addMarks(coverBoxes(picked).map((box) => manualBlur(box, annotate().defaults.blurMode)));
  toast(`Hid ${plural(picked.length, 'word')}`);
}
