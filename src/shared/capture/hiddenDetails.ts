import { hiddenAreas } from '../annotations/hiddenAreas';
import { htmlToText } from '../export/richtext/plainText';
import type { Step } from '../records';
import { growRect, rectsIntersect } from '../rects';
import { joinLines, readableText } from '../sensitive/readableText';
import type { CaptureDetails, OcrLine } from '.';

/** Pages have the text of a step's picture without the places of its words. */
type Recognised = Pick<Step, 'annotations' | 'crop' | 'ocrText'> & { ocrWords?: OcrLine[] | null };
type CapturedStep = Recognised &
  Pick<Step, 'title' | 'description' | 'imagePath' | 'originalImagePath' | 'click' | 'capture'>;

const SITE = /^\w+:\/\/[^/?#]+/;

/** Shorter words of a name stand in any address. */
const FEWEST_LETTERS = 3;

/** A blur reaches this far over the text that it hides, and so onto the next control. */
const BLUR_EDGE = 4;

/** The recognised text without what the step's picture hides. Null where nothing tells which part that is. */
export function shownText(step: Recognised): Pick<Step, 'ocrText'> & { ocrWords: OcrLine[] | null } {
  const { crop, ocrText, ocrWords = null } = step;
  const hidden = hiddenAreas(step);
  // The library keeps no text under blurs, but that outside the crop.
  if (!ocrWords) return { ocrText: crop ? null : ocrText, ocrWords };
  if (hidden.length === 0) return { ocrText, ocrWords };
  const words = readableText(ocrWords, hidden);
  return { ocrText: joinLines(words), ocrWords: words };
}

/** However they are separated. Recognition takes some letters for others. */
function wordsOf(text: string): string[] {
  const alike = text.normalize('NFKC').toLowerCase().replace(/[il|]/g, '1').replaceAll('o', '0');
  return alike.match(/[\p{L}\p{N}]+/gu) ?? [];
}

const saidBy = ({ title, description }: CapturedStep) => `${title} ${htmlToText(description)}`;

const phrase = (text: string) => ` ${wordsOf(text).join(' ')} `;

/** Whether the step still shows the picture that it was captured with. */
export const showsCapture = ({ imagePath, originalImagePath }: CapturedStep) =>
  imagePath !== null && (originalImagePath === null || originalImagePath === imagePath);

/** Whether the picture hides the control, or at least a part that may hold its text. */
export function isControlHidden(step: CapturedStep): boolean {
  if (!showsCapture(step)) return true;
  const hidden = hiddenAreas(step);
  const { click, capture } = step;
  const control = capture?.element?.bounds ?? (click && { ...click, width: 1, height: 1 });
  // Text that was typed nobody knows where may stand anywhere.
  if (!control) return hidden.length > 0;
  const edge = Math.min(BLUR_EDGE, (Math.min(control.width, control.height) - 1) / 2);
  return hidden.some((area) => rectsIntersect(area, growRect(control, -edge)));
}

/**
 * Answers the capture details of each of a guide's steps as they may leave the library beside the picture. A control's
 * name and the text typed there go with the control. Nobody knows the words that the pictures of the guide hide: once
 * something is hidden, window titles and addresses go along only when their own picture shows them, and the names of
 * icons and typed texts only when the guide tells each of their words. What the step itself says is no secret. An address
 * never tells a hidden control's name. `hidesMore` tells of pictures that the guide no longer shows.
 */
export function withoutHiddenDetails(
  steps: readonly CapturedStep[],
  hidesMore = false,
): (step: CapturedStep) => CaptureDetails | null {
  const isOpen = !hidesMore && steps.every((step) => hiddenAreas(step).length === 0);
  let told: Set<string> | undefined;
  const isTold = (text: string) => {
    told ??= new Set(steps.flatMap((step) => [saidBy(step), shownText(step).ocrText ?? ''].flatMap(wordsOf)));
    return wordsOf(text).every((word) => told!.has(word));
  };
  const mayHide = (step: CapturedStep) => hiddenAreas(step).length > 0 || (hidesMore && !showsCapture(step));
  const hiding = steps.filter((step) => mayHide(step) && isControlHidden(step));
  const names = hiding.map(({ capture }) => (capture?.typed ? capture.typed.text : capture?.element?.name));
  const secret = new Set(
    names.flatMap((name) => wordsOf(name ?? '')).filter((word) => word.length >= FEWEST_LETTERS),
  );
  // That there is an address tells Guide Me that the step is one in a browser.
  const withoutNames = (url: string) =>
    [url, SITE.exec(url)?.[0] ?? ''].find((part) => !wordsOf(part).some((word) => secret.has(word)));
  return (step) => {
    if (!step.capture || (isOpen && showsCapture(step))) return step.capture;
    const { element, typed, url, window, ...rest } = step.capture;
    const { name, ...control } = element ?? {};
    const shown = phrase(shownText(step).ocrText ?? '');
    const isShown = (text: string) => shown.includes(phrase(text));
    const isHidden = isControlHidden(step);
    const said = phrase(saidBy(step));
    const isKnown = (text: string) => isShown(text) || (!isHidden && isTold(text));
    const isNameKnown = (name: string) => isKnown(name) || said.includes(phrase(name));
    return {
      ...rest,
      ...(window !== undefined && isShown(window) && { window }),
      // Browsers leave the beginning out.
      ...(url && isShown(url.replace(/^https?:\/\/(www\.)?/i, '')) && { url: withoutNames(url) }),
      ...(element && { element: name === undefined || isNameKnown(name) ? element : control }),
      // A long text shows only its end in its field.
      ...(typed && { typed: isKnown(typed.text ?? '') ? typed : { ...typed, text: null } }),
    };
  };
}
