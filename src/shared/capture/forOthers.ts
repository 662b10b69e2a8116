import { hiddenAreas } from '../annotations/hiddenAreas';
import type { Step } from '../records';
import { growRect, rectsIntersect, squareAround } from '../rects';
import { joinLines, readableText } from '../sensitive/readableText';
import type { CaptureDetails, OcrLine } from '.';
import { clean } from './stepTitles';

/*
 * An AI provider and the readers of a shared guide file get a step's picture, and beside it only what that shows:
 *
 * - no control name and no typed text that lies under a blur or outside the crop. A field keeps its name, which is its
 *   caption: only what was typed there is left out.
 * - neither window title nor address where the picture hides anything.
 * - of a picture that was replaced or removed, only what the step's title tells as well, and the names of fields.
 *
 * Titles that come back go as they stand: in translations, rewritten texts and shared files. In those that the AI only
 * reads, the quotes around a hidden name are emptied.
 */

type Captured = Pick<
  Step,
  'title' | 'imagePath' | 'originalImagePath' | 'annotations' | 'crop' | 'click' | 'capture'
>;

const FIELDS = ['Calendar', 'ComboBox', 'Edit', 'Slider', 'Spinner'];

/** Their names stand on their right. */
const BOXES = ['CheckBox', 'RadioButton'];
const NAME_WIDTH = 200;

/** A blur reaches this far over the text that it hides, and so onto the next control. */
const BLUR_EDGE = 4;

const QUOTED = /(["“”„«»「『])(.+?)(["“”»«」』])/g;

const showsCapture = ({ imagePath, originalImagePath }: Captured) =>
  originalImagePath === null || originalImagePath === imagePath;

/** Whether a blur or the crop hides what was clicked. Without its place, any of them may. */
function isControlHidden(step: Captured): boolean {
  if (!showsCapture(step)) return false;
  const { bounds, controlType = '' } = step.capture?.element ?? {};
  const place = bounds ?? (step.click && squareAround(step.click, 3 * BLUR_EDGE));
  const named = place && BOXES.includes(controlType) ? { ...place, width: place.width + NAME_WIDTH } : place;
  return hiddenAreas(step).some((area) => !named || rectsIntersect(area, growRect(named, -BLUR_EDGE)));
}

export function detailsForOthers(step: Captured): CaptureDetails | null {
  const { title, capture } = step;
  if (!capture || (showsCapture(step) && hiddenAreas(step).length === 0)) return capture;
  const { window, url, element, typed, ...rest } = capture;
  const { name = '', ...control } = element ?? {};
  const isHidden = isControlHidden(step);
  const isShown = (text: string) => (showsCapture(step) ? !isHidden : title.includes(clean(text)));
  const keepsName = FIELDS.includes(control.controlType ?? '') || isShown(name);
  return {
    ...rest,
    ...(element && { element: keepsName ? element : control }),
    ...(typed && { typed: isShown(typed.text ?? '') ? typed : { ...typed, text: null } }),
  };
}

/** The step's title for an AI that only reads it. */
export function titleForAi(step: Captured): string {
  if (!isControlHidden(step)) return step.title;
  const shown = clean(detailsForOthers(step)?.element?.name);
  return step.title.replace(QUOTED, (quoted, open, name, close) =>
    name === shown ? quoted : `${open}…${close}`,
  );
}

/** Whether an AI has taken over emptied quotes. "Save as…" is the name of many a button. */
export const lacksName = (title: string) => /(?<![\p{L}\p{N}])(?:…|\.{3})/u.test(title);

/** The recognised text. Without the places of its words, nothing tells which of it lies outside the crop. */
export function textForOthers(
  step: Pick<Step, 'annotations' | 'crop' | 'ocrText'> & { ocrWords: OcrLine[] | null },
): Pick<typeof step, 'ocrText' | 'ocrWords'> {
  const { crop, ocrText, ocrWords } = step;
  if (!ocrWords) return { ocrText: crop ? null : ocrText, ocrWords };
  const words = readableText(ocrWords, hiddenAreas(step));
  return { ocrText: joinLines(words), ocrWords: words };
}
