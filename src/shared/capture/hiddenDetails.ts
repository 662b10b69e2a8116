import { isBlur } from '../annotations';
import type { ImageRect } from '../geometry';
import type { Step } from '../records';
import { intersect } from '../rects';
import { HIDDEN } from '../sensitive/readableText';
import type { CaptureDetails } from '.';

type CapturedStep = Pick<Step, 'annotations' | 'click' | 'capture' | 'ocrText'>;

/** A blur reaches this far over the text that it hides, and so onto the next control. */
const BLUR_EDGE = 4;
/** Shorter words stand in most addresses. */
const MIN_WORD = 3;

const wordsOf = (text: string) =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu) ?? [];
const phrase = (text: string) => ` ${wordsOf(text).join(' ')} `;

function isBlurred({ annotations, click, capture }: CapturedStep): boolean {
  const control = capture?.element?.bounds ?? (click && { ...click, width: 1, height: 1 });
  return annotations.filter(isBlur).some((blur) => {
    const shared = control && intersect<ImageRect>(control, blur);
    if (!shared) return false;
    return Math.min(shared.width, shared.height) > Math.min(BLUR_EDGE, control.width - 1, control.height - 1);
  });
}

/** A field's name stands beside it, so that a blur over the field leaves it in sight. */
function isHidden(step: CapturedStep, text: string): boolean {
  return isBlurred(step) && !phrase(step.ocrText ?? '').includes(phrase(text));
}

function decoded(address: string): string {
  try {
    return decodeURIComponent(address.replaceAll('+', ' '));
  } catch {
    return address;
  }
}

/** Whether a part of the address is hidden where the picture shows it. */
function isAddressHidden({ capture, ocrText }: CapturedStep): boolean {
  const host = /^https?:\/\/(?:www\.)?([^/?#]+)/i.exec(capture?.url ?? '')?.[1];
  const shown = host ? (ocrText ?? '').split('\n').flatMap((line) => line.split(host).slice(1)) : [];
  return shown.some((rest) => rest.includes(HIDDEN));
}

/**
 * Answers the capture details of each of a guide's steps as they may leave the library beside the picture: without what
 * a blur hides there, and without addresses and window titles that hold a hidden text or a word of a hidden name.
 */
export function withoutHiddenDetails(
  steps: readonly CapturedStep[],
): (step: CapturedStep) => CaptureDetails | null {
  const names = steps.flatMap((step) => {
    const name = step.capture?.element?.name;
    return name && isHidden(step, name) ? wordsOf(name) : [];
  });
  const words = [...new Set(names)].filter((word) => word.length >= MIN_WORD);
  const typed = steps.flatMap((step) => {
    const text = step.capture?.typed?.text;
    return text && wordsOf(text).length > 0 && isHidden(step, text) ? phrase(text) : [];
  });
  const addresses = steps.filter(isAddressHidden).map(({ capture }) => capture?.url);
  const tells = (text: string) =>
    [...words, ...typed].some((hidden) => phrase(decoded(text)).includes(hidden)) || addresses.includes(text);
  return (step) => {
    if (!step.capture) return null;
    const { element, typed, url, window, ...rest } = step.capture;
    const { name, ...control } = element ?? {};
    return {
      ...rest,
      ...(window !== undefined && !tells(window) && { window }),
      ...(url !== undefined && !tells(url) && { url }),
      ...(element && { element: name === undefined || isHidden(step, name) ? control : element }),
      ...(typed && { typed: typed.text && isHidden(step, typed.text) ? { ...typed, text: null } : typed }),
    };
  };
}
